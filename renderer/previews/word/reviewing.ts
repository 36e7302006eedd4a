/** What people propose and remark. Each has a colour, as in the word processor, and their names stand above the pages. */
import { t } from "../texts.ts";

/** In the order in which people come in the document. */
const COLORS = ["#c00000", "#1f5fbf", "#237a3b", "#8a3ab9", "#b35c00", "#00767a"];

/** The date of a change is its author. */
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

/** The page runs no script that could open a comment, so it shows while the pointer rests on its mark. */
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
