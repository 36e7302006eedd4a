import { createHash } from "node:crypto";
import type { Draft, DraftSheet } from "../draft/draft.ts";

/** Not random, so that the same save gives the same file. */
function derivedId(seed: string): string {
  const digits = createHash("sha256").update(seed).digest("hex").toUpperCase();
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*/, "{$1-$2-$3-$4-$5}");
}

/** The comments of a copied sheet need ids of their own. The notes that stand in for them name these as authors. */
export function renewThreadIds({ parts }: Draft, sheet: DraftSheet): void {
  const threads = parts.linked(sheet.path, "threadedComment");
  const ids = new Set(
    threads
      .flatMap((path) => parts.tree(path).find("threadedComment", "mention"))
      .map((node) => node.attr("id") ?? node.attr("mentionId")),
  );
  if (ids.size === 0) return;
  for (const path of [...threads, ...parts.linked(sheet.path, "comments")]) {
    const renewed = (id: string) => (ids.has(id) ? derivedId(`${sheet.entry.attr("sheetId")}${id}`) : id);
    parts.write(path, parts.text(path).replace(/\{[\dA-F-]{36}\}/gi, renewed));
  }
}
