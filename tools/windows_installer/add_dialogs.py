"""add_dialogs.py INSTALLER   puts the windows into an installer that people click through. wixl makes none.

Each window is a row of its own: a heading, a text, and buttons with what they do. Sizes are in the units of Windows
Installer, a twelfth of the height of its letters."""
import pathlib
import subprocess
import sys
import tempfile

WIDTH, HEIGHT = 370, 200
visible, enabled, plain = 1, 2, 0x30000  # `plain`: see-through, and an & is one
modal, small = 2, 4
installer = pathlib.Path(sys.argv[1]).resolve()

dialogs, controls, events, mapped = [], [], [], []


def dialog(name, heading, text, buttons, kind=visible | modal, more=()):
    """`buttons`: words, and events with their argument and condition. The last one is also Esc."""
    dialogs.append((name, 50, 50, WIDTH, HEIGHT, kind, "[ProductName]", "button0", "button0",
                    f"button{len(buttons) - 1}"))
    rows = [("heading", "Text", 20, 18, WIDTH - 40, 24, visible | enabled | plain, "", "{\\Heading}" + heading),
            ("words", "Text", 20, 50, WIDTH - 40, 60, visible | enabled | plain, "", text), *more]
    for number, (words, does) in enumerate(buttons):
        rows.append((f"button{number}", "PushButton", WIDTH - 20 - 76 * (len(buttons) - number) + 6, HEIGHT - 32, 70, 18,
                     visible | enabled, "", words))
        events.extend((name, f"button{number}", event, argument, condition, order)
                      for order, (event, argument, condition) in enumerate(does, 1))
    in_turn = [row[0] for row in rows if row[1] not in ("Text", "ProgressBar")]
    for row in rows:
        after = in_turn[(in_turn.index(row[0]) + 1) % len(in_turn)] if row[0] in in_turn else ""
        controls.append((name, *row, after, ""))


def end(how):
    return [("EndDialog", how, "1")]


cancel = ("Cancel", [("SpawnDialog", "CancelDlg", "1")])
dialog("WelcomeDlg", "Corvex Lumora", "Your race engineer and driving coach. Installing takes a few seconds. Your laps, "
       "setups and settings stay as they are, also when you upgrade.", [("&Install", end("Return")), cancel])
dialog("ProgressDlg", "Installing", "This takes a few seconds.", [cancel], visible | small,
       [("bar", "ProgressBar", 20, 110, WIDTH - 40, 10, visible | 0x10000, "", ""),
        ("action", "Text", 20, 92, WIDTH - 40, 12, visible | enabled | plain, "", "")])
mapped += [("ProgressDlg", "bar", "SetProgress", "Progress"), ("ProgressDlg", "action", "ActionText", "Text")]
dialog("ExitDlg", "Ready", "Corvex Lumora is in your Start menu. Start it, then your game, and head out.",
       [("&Finish", [("DoAction", "StartProgram", "START = 1"), *end("Return")])], more=[
           ("start", "CheckBox", 20, 112, WIDTH - 40, 14, visible | enabled, "START", "&Start Corvex Lumora now")])
dialog("UserExitDlg", "Nothing was installed", "You can run this installer again at any time.", [("&Close", end("Exit"))])
dialog("FatalErrorDlg", "It could not be installed", "Nothing has changed on your computer. The reason was shown before; "
       "run the installer again once it is mended.", [("&Close", end("Exit"))])
dialog("CancelDlg", "Stop installing?", "Nothing will have changed on your computer.",
       [("&Stop", end("Exit")), ("&Go on", end("Return"))])
dialog("MsiRMFilesInUse", "Corvex Lumora is running", "It has to close before it can be replaced. It is started again "
       "afterwards.", [("&Close it", [("RMShutdownAndRestart", "0", "1"), *end("Return")]), ("&Cancel", end("Exit"))],
       visible | modal | 16, [("files", "ListBox", 20, 84, WIDTH - 40, 50, visible | enabled, "FileInUseProcess", "")])
# Windows Installer picks the buttons that the case needs, and knows them by these names.
dialogs.append(("ErrorDlg", 50, 50, WIDTH, HEIGHT, visible | modal | 0x10000, "[ProductName]", "ErrorText", "", ""))
controls.append(("ErrorDlg", "ErrorText", "Text", 20, 50, WIDTH - 40, 80, visible | enabled | plain, "", "", "A", ""))
answers = {"A": ("Abort", "Abort"), "C": ("Cancel", "Cancel"), "I": ("Ignore", "Ignore"), "N": ("&No", "No"),
           "O": ("OK", "Ok"), "R": ("&Retry", "Retry"), "Y": ("&Yes", "Yes")}
for (letter, (words, event)), after in zip(answers.items(), [*list(answers)[1:], "ErrorText"]):
    controls.append(("ErrorDlg", letter, "PushButton", WIDTH - 90, HEIGHT - 32, 70, 18, visible | enabled, "", words, after, ""))
    events.append(("ErrorDlg", letter, "EndDialog", f"Error{event}", "1", 1))

tables = {
    "Dialog": ("Dialog HCentering VCentering Width Height Attributes Title Control_First Control_Default Control_Cancel",
               "s72 i2 i2 i2 i2 I4 L128 s50 S50 S50", "Dialog", dialogs),
    "Control": ("Dialog_ Control Type X Y Width Height Attributes Property Text Control_Next Help",
                "s72 s50 s20 i2 i2 i2 i2 I4 S50 L0 S50 L50", "Dialog_ Control", controls),
    "ControlEvent": ("Dialog_ Control_ Event Argument Condition Ordering", "s72 s50 s50 s255 S255 I2",
                     "Dialog_ Control_ Event Argument Condition", events),
    "EventMapping": ("Dialog_ Control_ Event Attribute", "s72 s50 s50 s50", "Dialog_ Control_ Event", mapped),
    "TextStyle": ("TextStyle FaceName Size Color StyleBits", "s72 s32 i2 I4 I2", "TextStyle",
                  [("Body", "Segoe UI", 9, "", ""), ("Heading", "Segoe UI", 16, "", "")]),
    "CheckBox": ("Property Value", "s72 S64", "Property", [("START", "1")]),
    "ListBox": ("Property Order Value Text", "s72 i2 s64 L64", "Property Order", []),
    "ActionText": ("Action Description Template", "s72 L64 L128", "Action",
                   [("InstallFiles", "Copying files", ""), ("RemoveExistingProducts", "Removing the old version", ""),
                    ("CreateShortcuts", "Adding it to the Start menu", "")]),
}
with tempfile.TemporaryDirectory() as folder:
    for name, (columns, types, keys, rows) in tables.items():
        lines = [columns.split(), types.split(), [name, *keys.split()], *([str(each) for each in row] for row in rows)]
        file = pathlib.Path(folder) / f"{name}.idt"
        file.write_text("".join("\t".join(line) + "\r\n" for line in lines), newline="")
        subprocess.run(["msibuild", installer, "-i", file], check=True)

queries = [f"INSERT INTO InstallUISequence (Action, Condition, Sequence) VALUES ('{name}', '{condition}', {place})"
           for name, condition, place in (("WelcomeDlg", "NOT Installed", 1230), ("ProgressDlg", "", 1280),
                                          ("ExitDlg", "NOT REMOVE", -1), ("UserExitDlg", "", -2), ("FatalErrorDlg", "", -3))]
queries += [f"INSERT INTO Property (Property, Value) VALUES ('{name}', '{value}')"
            for name, value in (("DefaultUIFont", "Body"), ("ErrorDialog", "ErrorDlg"), ("START", "1"))]
start_and_forget = 34 + 192  # an .exe with a folder to start in; nobody waits for it
queries += ["INSERT INTO CustomAction (Action, Type, Source, Target) VALUES "
            f"('StartProgram', {start_and_forget}, 'INSTALLDIR', '\"[INSTALLDIR]corvex_lumora.exe\"')"]
subprocess.run(["msibuild", installer, "-q", *queries], check=True)
