import { escapeXmlText } from "../../../ooxml/portable.ts";
import type { RichTextRun } from "../model/cell.ts";
import { mainPart, storedText } from "./markup.ts";
import { runPropertiesXml } from "./style-pieces.ts";

type Item = string | readonly RichTextRun[];

/** Sets the keys of texts in several fonts apart from any text that a cell can hold. */
const RICH = "\0";

const preservedText = (text: string) => `<t xml:space="preserve">${escapeXmlText(storedText(text))}</t>`;

export function runsXml(runs: readonly RichTextRun[]): string {
  return runs.map(({ text, font }) => `<r>${runPropertiesXml(font)}${preservedText(text)}</r>`).join("");
}

function itemXml(item: Item): string {
  if (typeof item !== "string") return `<si>${runsXml(item)}</si>`;
  return `<si>${/^\s|\s$|\n/.test(item) ? preservedText(item) : `<t>${escapeXmlText(storedText(item))}</t>`}</si>`;
}

/** The texts of all cells, each once. */
export class SharedStringTable {
  readonly table = new Map<string, number>();
  readonly strings: Item[] = [];
  _count = 0;

  get count(): number {
    return this._count;
  }

  get uniqueCount(): number {
    return this.strings.length;
  }

  intern(text: string): number {
    return this.#place(text, text);
  }

  internRichText(runs: readonly RichTextRun[]): number {
    return this.#place(RICH + JSON.stringify(runs), runs);
  }

  #place(key: string, item: Item): number {
    this._count++;
    const known = this.table.get(key);
    if (known !== undefined) return known;
    this.table.set(key, this.strings.length);
    return this.strings.push(item) - 1;
  }

  toXml(): string {
    return mainPart("sst", this.strings.map(itemXml).join(""), { count: this.count, uniqueCount: this.uniqueCount });
  }
}
