import type { Sender } from "@quorvel/desktop";

/**
 * The sender of a message. The platform only accepts messages from main frames, so the page and its address identify
 * the sender.
 */
export interface RouterEvent {
  readonly webContentsId: number;
  readonly frameUrl: string;
}

export function toRouterEvent({ page, url }: Sender<{ readonly id: number }>): RouterEvent {
  return { webContentsId: page.id, frameUrl: url };
}
