/**
 * Shows the authors of suggestions and comments. Each has a colour, as in word processors, and their names are listed
 * above the pages.
 */
import { t } from "../texts.ts";

/** The colours in the order in which the authors appear in the document. */
const COLORS = ["#c00000", "#1f5fbf", "#237a3b", "#8a3ab9", "#b35c00", "#00767a"];

/** Shows the author of each change. The library stores their name as the date. */
export function nameProposers(root: HTMLElement): void {
  const colors = new Map<string, string>();
  for (const change of root.querySelectorAll<HTMLModElement>("ins, del")) {
    const author = change.dateTime;
    change.removeAttribute("datetime");
    if (!author) continue;
    const color = colors.get(author) ?? COLORS[colors.size % COLORS.length] ?? "";
    colors.set(author, color);
    change.style.setProperty("--change", color);
    change.title = change.localName === "ins" ? t.insertedBy({ author }) : t.deletedBy({ author });
  }
  if (colors.size === 0) return;
  const names = Array.from(colors, ([author, color]) => {
    const name = Object.assign(document.createElement("b"), { textContent: author });
    name.style.color = color;
    return name;
  });
  const people = document.createElement("header");
  people.append(t.proposedBy(), ...names);
  root.prepend(people);
}

/** Comments are shown while the pointer is over their marks, since the page can't run scripts that would open them. */
export function markComments(root: HTMLElement, className: string): void {
  for (const mark of root.querySelectorAll<HTMLElement>(`.${className}-comment-ref`)) {
    const comment = mark.nextElementSibling;
    const author = comment?.querySelector(`.${className}-comment-author`)?.textContent ?? "";
    const words = Array.from(comment?.querySelectorAll("p") ?? [], ({ textContent }) => textContent).join("\n");
    mark.textContent = t.comment();
    mark.title = author ? `${author}：${words}` : words;
    comment?.remove();
  }
}
