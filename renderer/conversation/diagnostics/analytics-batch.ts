import { z } from "zod";

const RefusalSchema = z.object({ details: z.array(z.object({ path: z.array(z.unknown()) })) });

/** A batch that is refused for some of its events is sent again without them. */
export async function reportBatch<Event>(
  events: readonly Event[],
  post: (events: readonly Event[]) => Promise<Response>,
): Promise<void> {
  const response = await post(events);
  if (response.ok) return;
  if (response.status !== 400) throw new Error(`product analytics batch failed: HTTP ${response.status}`);
  const refusal = RefusalSchema.safeParse(await response.json().catch(() => undefined)).data;
  const rejected = new Set(refusal?.details.map(({ path }) => path[1]));
  const rest = events.filter((_, index) => !rejected.has(index));
  if (rest.length > 0 && rest.length < events.length) await reportBatch(rest, post);
}
