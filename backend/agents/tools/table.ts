import { listFiles } from "./list-files.ts";
import { readProjectFile } from "./read-file.ts";
import type { Tool } from "./tool.ts";
import { updateTasks } from "./update-tasks.ts";

/** What every agent may call. */
export const TOOLS: readonly Tool[] = [updateTasks, listFiles, readProjectFile];
