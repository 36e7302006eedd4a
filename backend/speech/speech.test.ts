import { chmodSync, existsSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { routePath, SpeechEventSchema } from "../../shared/conversation/index.ts";
import { startRig, temporaryFolder } from "../testing/rig.ts";
import { findVoiceProgram, sayAloud } from "./system-voices.ts";

afterEach(() => void vi.unstubAllEnvs());

/** Windows can't run these scripts, which replace programs for the test. */
const testWithScripts = test.skipIf(process.platform === "win32");

/**
 * Creates a program that replaces the system's speech. Its output is the text and the arguments that it has received.
 */
function voice(name: string, script: string): string {
  const folder = temporaryFolder();
  writeFileSync(join(folder, name), `#!${process.execPath}\n${script}`);
  chmodSync(join(folder, name), 0o755);
  return folder;
}

const READ = 'const said = require("node:fs").readFileSync(0, "utf8"); const args = process.argv.slice(2);';

async function speak(text: string) {
  const { client } = await startRig();
  const headers = { Authorization: `Bearer ${client.token}`, "Content-Type": "application/json" };
  const { features } = await client.call("distributionPolicy", {});
  const answer = await client.raw("POST", routePath("speak"), headers, { text });
  const events = answer.text.split("\n\n").filter((frame) => frame.startsWith("data: "));
  return { features, ...answer, events: events.map((frame) => SpeechEventSchema.parse(JSON.parse(frame.slice(6)))) };
}

test.runIf(process.platform === "linux")("a text is read by the system's voice, piece by piece", async () => {
  const folder = voice(
    "espeak-ng",
    `${READ} if (said.includes("坏")) { console.error("no voice"); process.exit(3); }
    process.stdout.write(args.at(-1) + ":" + said);`,
  );
  vi.stubEnv("PATH", `${folder}${delimiter}${process.env.PATH}`);
  const long = "收入增长了。".repeat(20);
  const { features, events } = await speak(`${long}${long}\n---\nAll is well. It ended.`);
  expect(features).toEqual(["speech"]);
  const heard = events.flatMap((event) =>
    event.type === "chunk" ? Buffer.from(event.audioBase64, "base64").toString() : [],
  );
  expect(heard.length).toBeGreaterThan(1);
  expect(heard.map((sound) => sound.replace(/^\w+:/, "")).join("")).toBe(`${long}${long}\n---\nAll is well. It ended.`);
  expect(heard[0]).toMatch(/^cmn:收入/);
  expect(events.at(-1)).toEqual({ type: "done" });

  expect((await speak("坏了。")).events).toEqual([{ type: "error", error: "no voice" }]);
  vi.stubEnv("PATH", temporaryFolder());
  expect(await speak("你好")).toMatchObject({ status: 501, features: [] });
});

testWithScripts("on macOS the voice is one for the text's language, and its file doesn't stay", async () => {
  const folder = voice(
    "say",
    `if (process.argv[3] === "?") console.log("Samantha            en_US    # Hello\\nTing-Ting (Premium) zh_CN    # 你好");
    else { ${READ} require("node:fs").writeFileSync(args[args.indexOf("-o") + 1], JSON.stringify({ said, args })); }`,
  );
  const say = async (words: string): Promise<{ said: string; args: string[] }> =>
    JSON.parse((await sayAloud(join(folder, "say"), words, AbortSignal.timeout(20_000), "darwin")).toString());
  const { said, args } = await say("你好");
  expect([said, args.slice(0, 2)]).toEqual(["你好", ["-v", "Ting-Ting (Premium)"]]);
  expect(existsSync(args[3] ?? "")).toBe(false);
  expect((await say("Hello")).args[0]).toBe("-o");
});

testWithScripts("Windows brings a voice, which is told its language and never the text in its command", async () => {
  const folder = voice(
    "powershell.exe",
    `${READ} console.log(JSON.stringify({ said, script: Buffer.from(args.at(-1), "base64").toString("utf16le") }));`,
  );
  const heard = await sayAloud(join(folder, "powershell.exe"), '你好"; exit', AbortSignal.timeout(20_000), "win32");
  expect(JSON.parse(heard.toString())).toEqual({ said: '你好"; exit', script: expect.stringContaining('"zh-CN"') });
  expect(await findVoiceProgram("win32", { SystemRoot: folder })).toBeUndefined();
});
