import { buildReadableOps } from "../../authoring/index.ts";
import { paintSmall } from "../../host-services/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Written } from "../adapter/writes.ts";
import type { ToolCall } from "../framework/tool-call.ts";

/**
 * Keeps texts and labels readable if `written` has applied a theme. Which of them its colours make hard to read shows only
 * once they are there.
 */
export async function keptReadable(call: ToolCall, before: DeckSnapshot, written: Written): Promise<Written> {
  const { mutation, snapshot } = written;
  const { dryRun, records = [] } = mutation.transaction;
  const isThemed = records.some(({ op }) => op.op === "applyTheme");
  if (dryRun || !isThemed || snapshot.slides.length === 0) return written;
  const earlier = snapshot.slideIds.map((id) => before.slides[before.slideIds.indexOf(id)]);
  const colors = call.adapter.readThemeColors(call.capability);
  const commands = buildReadableOps(earlier, snapshot.slides, { colors }, paintSmall);
  if (commands.length === 0) return written;
  const request = {
    commands,
    isolation: "per_op",
    expectedRevision: snapshot.revision,
    continuesLastStep: true,
  } as const;
  // This isn't a `commit`, since the theme stays even if none of these changes was possible.
  return { mutation, snapshot: (await call.mutate(request)).snapshot };
}
