/** The messages of one workbook's view, by their names. */
import type { BridgeHost } from "@quorvel/desktop";
import { orElse } from "../../shared/index.ts";
import {
  WORKBOOK_CHANNELS,
  type WorkbookEvent,
  type WorkbookNotice,
  type WorkbookRequest,
} from "../../shared/workbook/index.ts";

export type Host = Pick<BridgeHost, "invoke" | "send" | "on" | "pathForFile">;

export interface Line {
  readonly host: Host;
  /** The main process validates its answers, so the caller only states the type. */
  ask<Answer>(request: WorkbookRequest, ...args: unknown[]): Promise<Answer>;
  tell(notice: WorkbookNotice, ...args: unknown[]): void;
  /** Listens for an event. Events for which the check throws are ignored. */
  on<Payload>(event: WorkbookEvent, check: (payload: unknown) => Payload): Subscribe<Payload>;
}

type Subscribe<Payload> = (handler: (payload: Payload) => void) => () => void;

export function createLine(host: Host): Line {
  return {
    host,
    ask: async <Answer>(request: WorkbookRequest, ...args: unknown[]) =>
      (await host.invoke(WORKBOOK_CHANNELS[request], ...args)) as Answer,
    tell: (notice, ...args) => host.send(WORKBOOK_CHANNELS[notice], ...args),
    on: (event, check) => (handler) =>
      host.on(WORKBOOK_CHANNELS[event], (payload) => {
        const checked = orElse(() => ({ value: check(payload) }), undefined);
        if (checked) handler(checked.value);
      }),
  };
}

/** Accepts data from the main process without validation. It must not be able to do any harm in a page. */
export const unchecked = <Payload>(payload: unknown): Payload => payload as Payload;
