#pragma once

// The toolkit's types by name only: its headers cost more than all of ours.
// NOLINTBEGIN(bugprone-reserved-identifier): that is what it calls them
typedef struct _GdkPixbuf GdkPixbuf;
typedef struct _GtkAccelGroup GtkAccelGroup;
typedef struct _GtkWidget GtkWidget;
typedef struct _GtkWindow GtkWindow;
typedef struct _JSCValue JSCValue;
typedef struct _WebKitScriptMessageReply WebKitScriptMessageReply;
typedef struct _WebKitSettings WebKitSettings;
typedef struct _WebKitUserContentManager WebKitUserContentManager;
typedef struct _WebKitWebContext WebKitWebContext;
typedef struct _WebKitWebView WebKitWebView;
// NOLINTEND(bugprone-reserved-identifier)
