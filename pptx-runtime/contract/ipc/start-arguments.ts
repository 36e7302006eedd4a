/** The arguments for the bridge script of a view, which reads them once. */

/** The width in pixels at which slides are rendered in all views. */
export const SLIDES_FIT_WIDTH_PX = 960;

export interface SlidesStartArguments {
  /** The grant for opening a file. Undefined for a view whose document the host has already opened. */
  readonly openGrant?: string;
  readonly viewEpoch: string;
  readonly contractHash: string;
  readonly autoSave: boolean;
  /** Whether the editor has a window of its own, and therefore no conversation. */
  readonly ownWindow?: boolean;
}

const PREFIX = "--slides-";

export function formatSlidesStartArguments(start: SlidesStartArguments): string[] {
  return [
    start.openGrant === undefined ? "resume" : `open-grant=${start.openGrant}`,
    `view-epoch=${start.viewEpoch}`,
    `contract-hash=${start.contractHash}`,
    `auto-save=${start.autoSave ? 1 : 0}`,
    ...(start.ownWindow ? ["own-window"] : []),
  ].map((argument) => PREFIX + argument);
}

export function parseSlidesStartArguments(all: readonly string[]): SlidesStartArguments {
  const read = (name: string) => {
    const head = `${PREFIX}${name}=`;
    return all.find((argument) => argument.startsWith(head))?.slice(head.length) ?? "";
  };
  return {
    ...(all.includes(`${PREFIX}resume`) ? {} : { openGrant: read("open-grant") }),
    viewEpoch: read("view-epoch"),
    contractHash: read("contract-hash"),
    autoSave: read("auto-save") === "1",
    ...(all.includes(`${PREFIX}own-window`) && { ownWindow: true }),
  };
}
