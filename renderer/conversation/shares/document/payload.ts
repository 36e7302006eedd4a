/** What is needed to render the shared messages of a thread as on screen. */
import type { ChatMessage } from "../../../../shared/conversation/index.ts";
import { type SharedRow, sharedRows } from "./rows.ts";
import { t } from "./texts.ts";

const DEFAULT_WIDTH = 590;

export interface SharePayload {
  readonly title: string;
  readonly createdAt: number;
  readonly conversation: {
    readonly rows: readonly SharedRow[];
    /** The width of the column in pixels. */
    readonly width: number;
    readonly theme?: string | undefined;
    readonly fontFamily: string;
    readonly color: string;
    readonly backgroundColor: string;
  };
}

/** The visible background of an element. If it is transparent, that is the background of its parents. */
function backgroundOf(element: Element | null): string {
  if (!element) return "";
  const { backgroundColor } = getComputedStyle(element);
  return /^rgba\(.*, 0\)$|^transparent$/.test(backgroundColor) ? backgroundOf(element.parentElement) : backgroundColor;
}

/** Collects the data for a share. `list` is the element with the messages, and `folder` that of the thread. */
export function requestShare(
  messages: readonly ChatMessage[],
  selectedGroupIds: ReadonlySet<string>,
  list: HTMLElement,
  folder: string | undefined,
): SharePayload {
  const { fontFamily, color } = getComputedStyle(list);
  return {
    title: t.payloadTitle(),
    createdAt: Date.now(),
    conversation: {
      rows: sharedRows(messages, selectedGroupIds, folder),
      width: list.querySelector("[data-layout-rail]")?.clientWidth || list.clientWidth || DEFAULT_WIDTH,
      theme: list.closest<HTMLElement>("[data-ui-theme]")?.dataset.uiTheme,
      fontFamily,
      color,
      backgroundColor: backgroundOf(list),
    },
  };
}
