import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { chooseAgentPorts } from "./agent-ports.ts";

test("if the usual port is in use, another one is chosen, but a configured port never changes", async () => {
  const taken = createServer();
  await once(taken.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void taken.close());
  const { port } = taken.address() as AddressInfo;
  const env: NodeJS.ProcessEnv = { CHOSEN: "7" };
  await chooseAgentPorts(env, { TAKEN: port, CHOSEN: port });
  expect(env).toEqual({ TAKEN: expect.stringMatching(/^\d+$/), CHOSEN: "7" });
  expect(env.TAKEN).not.toBe(String(port));

  const free = Number(env.TAKEN);
  await chooseAgentPorts(env, { FREE: free });
  expect(env.FREE).toBeUndefined();
});
