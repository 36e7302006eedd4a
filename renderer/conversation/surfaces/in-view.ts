import { describeViews } from "../chat/index.ts";
import { handleOf, type SurfaceClient } from "./client.ts";

/** From now on, messages tell agents what is in sight in these editors. */
export function describeEditorView({ useHost, control }: SurfaceClient): void {
  describeViews(() => {
    const shown = useHost.getState()?.surfaces.find(({ lifecycle }) => lifecycle === "active-visible");
    return shown && describe(shown.title, control({ kind: "describe-view", surface: handleOf(shown) }));
  });
}

async function describe(title: string, asked: Promise<string | null>): Promise<string | undefined> {
  const view = await asked.catch(() => null);
  return view ? `${title}, ${view}` : undefined;
}
