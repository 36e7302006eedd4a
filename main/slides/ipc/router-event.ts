import type { Sender } from "@quorvel/desktop";

/** The sender of one message. The platform takes messages from main frames alone, so a page and its address say all. */
export interface RouterEvent {
  readonly webContentsId: number;
  readonly frameUrl: string;
}

export function toRouterEvent({ page, url }: Sender<{ readonly id: number }>): RouterEvent {
  return { webContentsId: page.id, frameUrl: url };
}
