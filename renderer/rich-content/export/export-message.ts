import type { MediaPlaces } from "./paper-tree.ts";

interface Exported extends MediaPlaces {
  /** Markdown, with whatever else a message may hold. */
  readonly content: string;
  readonly title: string;
}

/** As the desktop saves it: a Word file in base64, or the HTML that it prints to a PDF. */
export async function exportMessage(format: "docx" | "pdf", { content, title, ...places }: Exported): Promise<string> {
  const { readPaperTree } = await import("./paper-tree.ts");
  const tree = await readPaperTree(content, places);
  if (format === "docx") return (await import("./word-file.ts")).buildWordFile(tree, title);
  return (await import("./print-document.tsx")).buildPrintDocument(tree, title);
}
