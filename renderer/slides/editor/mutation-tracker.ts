/** Keeps slides that the main process sends from being drawn over the page's own edits that are still on their way. */
import type { RenderSlide } from "../../../pptx-runtime/render/index.ts";
import { getOrCreate } from "../../../shared/index.ts";

export interface Version {
  readonly revision: number;
  readonly stateId: string;
}

interface NativeUpdate extends Version {
  readonly slideIndex: number;
  readonly slide: RenderSlide;
}

export interface CommandToken {
  readonly slideId: string | undefined;
  readonly token: number;
  readonly generation: number;
}

interface SlideRecord {
  latestToken: number;
  pendingCount: number;
  deferred?: NativeUpdate | undefined;
}

class SlideMutationTracker {
  /** The records by slide id, since others may move slides. */
  readonly #records = new Map<string | undefined, SlideRecord>();
  #generation = 0;

  begin(slideId: string | undefined): CommandToken {
    const record = getOrCreate(this.#records, slideId, () => ({ latestToken: 0, pendingCount: 0 }));
    record.pendingCount++;
    return { slideId, token: ++record.latestToken, generation: this.#generation };
  }

  /** Whether the slide hasn't been drawn again since the command was sent or answered. */
  acceptCommand({ slideId, token, generation }: CommandToken): boolean {
    return generation === this.#generation && token === this.#records.get(slideId)?.latestToken;
  }

  /**
   * Whether the answer of this command can be drawn, because no later command was sent. If the whole deck was drawn in
   * the meantime, the answer is at least as new.
   */
  acceptAnswer(command: CommandToken): boolean {
    const isDeckDrawn = command.generation !== this.#generation;
    return isDeckDrawn ? this.#records.size === 0 : this.acceptCommand(command);
  }

  /** Returns the update if it can be drawn now. Otherwise, it is held back. */
  deferNative(update: NativeUpdate): NativeUpdate | undefined {
    const record = this.#records.get(update.slide.slideId);
    if (!record?.pendingCount) return update;
    record.deferred = update;
    return undefined;
  }

  /**
   * Ends a command. If it was the slide's last one, this returns the update that was held back, unless that is older
   * than the command's result.
   */
  finish({ slideId, generation }: CommandToken, version?: Version, force = false): NativeUpdate | undefined {
    const record = generation === this.#generation ? this.#records.get(slideId) : undefined;
    if (!record?.pendingCount || --record.pendingCount > 0) return undefined;
    const held = record.deferred;
    record.deferred = undefined;
    if (!held || !version) return held;
    const isSame = held.revision === version.revision && held.stateId === version.stateId;
    return held.revision < version.revision || (isSame && !force) ? undefined : held;
  }

  reset(): void {
    this.#records.clear();
    this.#generation++;
  }
}

export const tracker = new SlideMutationTracker();
