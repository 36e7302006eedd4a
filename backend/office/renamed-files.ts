/**
 * Follows documents that the person saves under another name during an answer. The agent still uses the old path, and
 * would refer the person to a file that is empty or gone.
 */
import type { Thread } from "../../shared/conversation/index.ts";
import { fileNameOf } from "../../shared/index.ts";
import { liesIn, pathFrom } from "../files/index.ts";

export class RenamedFiles {
  readonly #thread: Thread;
  /** The present path of each document by its earlier paths. */
  readonly #places = new Map<string, string>();
  #news: string | undefined;

  constructor(thread: Thread) {
    this.#thread = thread;
  }

  note(from: string, to: string, isTheirs: boolean): void {
    for (const [earlier, place] of this.#places) if (place === from) this.#places.set(earlier, to);
    this.#places.set(from, to);
    this.#places.delete(to);
    const whose = isTheirs
      ? " There it is a file of the person's own, which they save themselves: tell them to save it when you have finished."
      : "";
    this.#news = `${fileNameOf(from)} has been saved under another name meanwhile. It is ${this.named(to)} now, and open for you as that. Name only this file to the person.${whose}`;
  }

  /** The new paths, as a text for the model. Each is reported once. */
  takeNews(): string | undefined {
    const news = this.#news;
    this.#news = undefined;
    return news;
  }

  /**
   * Tells a model that asks for a document by an earlier path where it is now. This is said once: a model that asks
   * again means the old file.
   */
  whereabouts(path: string, openPath: string | undefined): string | undefined {
    const place = this.#places.get(path);
    if (place === undefined) return undefined;
    this.#places.delete(path);
    const isOpen = place === openPath;
    const isWithin = liesIn(this.#thread.projectPath, place);
    const next = isOpen
      ? "That is open for you: go on there."
      : isWithin
        ? "Open that."
        : "It is a file of the person's own, which you can edit only while it is open beside the conversation.";
    return `Nothing was opened: ${fileNameOf(path)} has been saved under another name, and is ${this.named(place)} now. ${next} If you do mean a file of the old name, send this again.`;
  }

  /** The path by which the model knows a document. */
  named(path: string): string {
    const { projectPath } = this.#thread;
    return liesIn(projectPath, path) ? pathFrom(projectPath, path) : path;
  }
}
