/**
 * Checks files that several members of a team write. A member can't replace changes of another one without having read
 * them.
 */
import { resolve } from "node:path";
import { asText, type JsonObject } from "../../ai-core/index.ts";
import {
  editTextFile,
  MEMBER_TOOLS,
  readProjectFile,
  type Tool,
  type ToolContext,
  writeTextFile,
} from "../tools/index.ts";

function fileOf({ path }: JsonObject, { thread }: ToolContext): string {
  return resolve(thread.projectPath, asText(path));
}

export class SharedFiles {
  /** For each file that a member has written, the members who know its present content. */
  readonly #knownBy = new Map<string, Set<string>>();

  toolsOf(member: string): Tool[] {
    const known = this.#knownBy;
    const read: Tool["run"] = async (input, context) => {
      const knowing = known.get(fileOf(input, context));
      const text = await readProjectFile.run(input, context);
      knowing?.add(member);
      return text;
    };
    const edit: Tool["run"] = async (input, context) => {
      const answer = await editTextFile.run(input, context);
      known.set(fileOf(input, context), new Set([member]));
      return answer;
    };
    const write: Tool["run"] = async (input, context) => {
      const file = fileOf(input, context);
      const before = known.get(file);
      if (before?.has(member) === false)
        throw new Error("A teammate has written this file. Read it before you replace it, or choose another name.");
      // This is set at once, since another member may be about to write the same file.
      known.set(file, new Set([member]));
      try {
        return await writeTextFile.run(input, context);
      } catch (error) {
        // The file's content hasn't changed.
        if (before) known.set(file, before);
        else known.delete(file);
        throw error;
      }
    };
    const watched = new Map([
      [readProjectFile, read],
      [writeTextFile, write],
      [editTextFile, edit],
    ]);
    return MEMBER_TOOLS.map((tool) => ({ ...tool, run: watched.get(tool) ?? tool.run }));
  }
}
