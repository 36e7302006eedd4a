import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { projectEntry } from "./project-path.ts";
import { defineTool } from "./tool.ts";

const MAX_ENTRIES = 500;

export const listFiles = defineTool({
  name: "list_files",
  description: "Lists the files of the project folder, or of a folder in it, with all below it and their sizes.",
  input: z.object({ path: z.string().optional().describe("Relative to the project folder") }),
  async run({ path = "." }, { projectPath }) {
    const lines: string[] = [];
    for await (const line of entriesOf(await projectEntry(projectPath, path))) {
      if (lines.length === MAX_ENTRIES) return `${lines.join("\n")}\n(there is more; list a folder further down)`;
      lines.push(line);
    }
    return lines.join("\n") || "(empty)";
  },
});

/** The nearest first. Links are named and not followed. */
async function* entriesOf(root: string): AsyncGenerator<string> {
  const folders = [""];
  for (const folder of folders) {
    for (const name of (await readdir(join(root, folder))).sort()) {
      const path = folder + name;
      const entry = await lstat(join(root, path));
      if (entry.isDirectory()) folders.push(`${path}/`);
      yield entry.isDirectory() ? `${path}/` : `${path} (${entry.isSymbolicLink() ? "link" : `${entry.size} bytes`})`;
    }
  }
}
