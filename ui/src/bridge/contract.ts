// Printed from the program's own tables: ./test commands writes it anew. Do not edit.

export interface Commands {
  frontend_log(given: { message: string }): null;
  get_app_mode(): AppMode;
  get_coaching_languages(): [string, string][];
}

export interface Events {
}

export type AppMode = "coaching" | "broadcast";
