import type { XmlElement } from "../../../../ooxml/index.ts";

/**
 * The threads of a sheet as notes, by address, with each reply on a line of its own. The file has a note in each
 * thread's place too, but that names no author and begins with a warning.
 */
export function threadsAsNotes(
  threads: XmlElement | undefined,
  people: XmlElement | undefined,
): Map<string | undefined, { author: string; text: string }> {
  const names = new Map(people?.all("person").map((person) => [person.attr("id"), person.attr("displayName")]));
  const notes = new Map<string | undefined, { author: string; text: string }>();
  for (const comment of threads?.all("threadedComment") ?? []) {
    const [author, text] = [names.get(comment.attr("personId")) ?? "", comment.child("text")?.text ?? ""];
    const note = notes.get(comment.attr("ref"));
    if (note) note.text += `\n${author && `${author}: `}${text}`;
    else notes.set(comment.attr("ref"), { author, text });
  }
  return notes;
}
