/** Tests, changes and disconnects messaging platforms. The person is told how each action went. */
import { isRecord } from "../../../shared/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { loadChannels, useChannelWork } from "./channel-list.ts";
import type { ChannelPlatform } from "./platform.ts";
import { askChannel, firstText } from "./requests.ts";
import { t } from "./texts.ts";

/** The platforms whose connection can be tested. The others are connected only by scanning a code, or offer no test. */
const TESTABLE = ["feishu", "dingtalk", "wecom-bot", "wecom-agent"];

/** The entered values, by the names of their fields. */
export type ChannelValues = Readonly<Record<string, string>>;

interface Outcome {
  readonly title: string;
  readonly text: string;
  readonly tone: "success" | "error" | "info";
}

const worked = (title: string, text: string): Outcome => ({ title, text, tone: "success" });
const failed = (title: string, text: string): Outcome => ({ title, text, tone: "error" });

function showOutcome({ title, text, tone }: Outcome): void {
  toast(text, { title, tone, duration: tone === "error" ? 5000 : 3000 });
}

/** Tests the connection, and returns what to tell the person. */
export async function testChannelConnection({ id }: ChannelPlatform, values: ChannelValues): Promise<Outcome> {
  if (!TESTABLE.includes(id)) return { title: t.testComing(), text: t.testComingText(), tone: "info" };
  try {
    const { ok, body } = await askChannel("testChannel", { params: { id }, body: values });
    if (ok && body.ok === true) return worked(t.tested(), describeTest(body));
    return failed(t.testFailed(), firstText(body.error, body.details) || t.notTested());
  } catch {
    return failed(t.testFailed(), t.networkError());
  }
}

export async function testChannel(platform: ChannelPlatform, values: ChannelValues): Promise<void> {
  useChannelWork.setState({ isTesting: true });
  showOutcome(await testChannelConnection(platform, values));
  useChannelWork.setState({ isTesting: false });
}

function describeTest({ message, bot, warnings }: Readonly<Record<string, unknown>>): string {
  const { name, openId } = isRecord(bot) ? bot : {};
  const who = firstText(name, openId).trim();
  const told = (Array.isArray(warnings) ? warnings : []).filter((text) => typeof text === "string" && text !== "");
  return [firstText(message) || t.testedText(), who && t.recognized({ who }), ...told.map((text) => `；${text}`)].join(
    "",
  );
}

/** False when the settings were stored, but the running bots don't use them yet. */
function isApplied({ runtime }: Readonly<Record<string, unknown>>): boolean {
  return !(isRecord(runtime) && runtime.applied === false);
}

/** Disconnects a platform, and returns what to tell the person. */
export async function disconnectChannel(id: string): Promise<Outcome> {
  try {
    const { ok, body } = await askChannel("disconnectChannel", { params: { id } });
    if (!ok) return failed(t.disconnectFailed(), firstText(body.error) || t.notDisconnected());
    return isApplied(body)
      ? worked(t.disconnected(), t.disconnectedText())
      : failed(t.disconnected(), t.disconnectedNotApplied());
  } catch {
    return failed(t.disconnectFailed(), t.networkError());
  }
}

export async function leaveChannel(id: string): Promise<void> {
  useChannelWork.setState({ disconnecting: id });
  const told = await disconnectChannel(id);
  showOutcome(told);
  await loadChannels();
  useChannelWork.setState({ disconnecting: undefined });
}

/** Stores the settings of a platform, and returns whether that has worked. */
export async function saveChannel(id: string, values: ChannelValues): Promise<boolean> {
  const answer = await askChannel("saveChannel", { params: { id }, body: values }).catch(() => undefined);
  if (!answer?.ok) {
    showOutcome(failed(t.saveFailed(), answer ? firstText(answer.body.error) || t.notSaved() : t.networkError()));
    return false;
  }
  showOutcome(isApplied(answer.body) ? worked(t.saved(), t.savedText()) : failed(t.saved(), t.savedNotApplied()));
  await loadChannels();
  return true;
}
