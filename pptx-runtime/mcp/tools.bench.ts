/** Measures how long an agent waits for a tool over HTTP, in decks of 200 and 10 slides. */
import { printRatio, sideBySide } from "../../scripts/measure.ts";
import { buildDeck, shapeXml } from "../testing/index.ts";
import { benchWorkspace } from "../workspace/testing/bench-workspace.ts";
import { LiveMcpSessionAdapter, startLivePptxMcpServer } from "./index.ts";
import { type Agent, connectAgent } from "./testing/agent.ts";
import { moveTo, px } from "./testing/decks.ts";

const THREE_FRAMES_MS = 3000 / 60;
const SHAPES_PER_SLIDE = 12;

const CALLS: Record<string, (agent: Agent, step: number) => Promise<unknown>> = {
  read_slide: ({ call }, step) => call("read_slide", { slideIndex: step % 10 }),
  "one op with its audit": ({ call }, step) => call("apply_ops", { ops: [moveTo(step % 10, step % 500)] }),
};

const { workspace, put, open, end } = await benchWorkspace();
const adapter = new LiveMcpSessionAdapter({ workspace });
const server = await startLivePptxMcpServer({
  adapter,
  processToken: crypto.randomUUID(),
  port: 0,
  resolveSourceAccessToken: () => undefined,
});

async function agentOnDeckOf(slideCount: number): Promise<Agent> {
  const shapes = Array.from({ length: SHAPES_PER_SLIDE }, (_, at) =>
    shapeXml({
      id: at + 2,
      box: px(120 + (at % 3) * 370, 40 + Math.floor(at / 3) * 160, 340, 120),
      text: `Point ${at}\nand more`,
    }),
  );
  const deck = buildDeck({ slides: Array.from({ length: slideCount }, () => ({ shapes })) });
  const sourceAccessToken = await open(await put(deck));
  return connectAgent(server.url, (await adapter.bindExactSession({ sourceAccessToken })).capability);
}

const [few, many] = [await agentOnDeckOf(10), await agentOnDeckOf(200)];
try {
  for (const [name, call] of Object.entries(CALLS)) {
    let step = 0;
    const { small, large } = await sideBySide(200, { small: () => call(few, step), large: () => call(many, step++) });
    printRatio(`${name} in 200 slides`, large, "10 slides", small);
    printRatio(`${name} in 200 slides`, large, "three frames", THREE_FRAMES_MS);
  }
} finally {
  await Promise.all([few.close(), many.close()]);
  await server.close();
  await end();
}
