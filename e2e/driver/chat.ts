/** The full program with a model, and what a person does in a conversation. */
import { PassThrough } from "node:stream";
import type { Frame, Locator, Page } from "playwright-core";
import type { ScriptedModel, ScriptedReply } from "../../ai-core/testing/index.ts";
import { addModel, sidebarOf, threadListOf } from "./conversation.ts";
import { type Launcher, startLauncher } from "./launcher.ts";
import { startScriptedModel, storeModelIn } from "./models.ts";
import type { Home } from "./program.ts";
import { until } from "./waiting.ts";

export const CHAT_API_KEY = "k3y-0f-the-person-4471";

/** Starts the program, and waits for its home screen. The model is closed when the program ends. */
export async function startChat(home: Home, env?: NodeJS.ProcessEnv): Promise<Chat> {
  const scripted = await startScriptedModel(home);
  await storeModelIn(home, scripted.model.url, CHAT_API_KEY, scripted.env);
  const chat = await startWith(scripted, home, env);
  await chat.page.getByRole("button", { name: "模型：small" }).waitFor();
  await chat.editor.waitFor();
  return chat;
}

export async function startChatWithoutModel(home: Home, env?: NodeJS.ProcessEnv): Promise<Chat> {
  return startWith(await startScriptedModel(home), home, env);
}

async function startWith(
  scripted: Awaited<ReturnType<typeof startScriptedModel>>,
  home: Home,
  env?: NodeJS.ProcessEnv,
): Promise<Chat> {
  const launcher = await startLauncher(home, { env: { ...scripted.env, ...env } }).catch(async (error) => {
    await scripted.model.close();
    throw error;
  });
  launcher.program.process.once("exit", () => scripted.model.close());
  return new Chat(launcher, scripted.model);
}

export class Chat {
  constructor(
    readonly launcher: Launcher,
    readonly model: ScriptedModel,
  ) {}

  get window(): Page {
    return this.launcher.window;
  }

  get page(): Frame {
    return this.launcher.page;
  }

  get editor(): Locator {
    return this.page.locator("main [contenteditable][aria-label=消息]");
  }

  get list(): Locator {
    return this.page.getByRole("region", { name: "对话消息" });
  }

  /** The rendered replies: the visible ones and a few more. */
  get replies(): Locator {
    return this.list.getByRole("article", { name: "的回复" });
  }

  get questions(): Locator {
    return this.list.getByRole("article", { name: "我的消息" });
  }

  get stopButton(): Locator {
    return this.page.getByRole("button", { name: "停止", exact: true });
  }

  get threadId(): string {
    return /\/thread\/([^/?#]+)/.exec(this.page.url())?.[1] ?? "";
  }

  /** Adds a model. The request that tests the connection isn't recorded. */
  async addModel(name?: string): Promise<void> {
    this.model.script({ text: "好" });
    await addModel(this.page, this.model.url, { apiKey: CHAT_API_KEY, name });
    await this.editor.waitFor();
    this.model.requests.length = 0;
  }

  /** The text of each rendered reply, without its timeline. */
  answers(): Promise<string[]> {
    return this.replies.getByTestId("answer").allTextContents();
  }

  /** Scripts a reply whose text is written to the returned stream, until that is ended. */
  scriptStream(reply: ScriptedReply = {}): PassThrough {
    const more = new PassThrough({ objectMode: true });
    this.model.script({ ...reply, more });
    return more;
  }

  /**
   * Replaces the text in the message box. A view that has just become visible may take the focus meanwhile, and receive
   * the text, so this is repeated until the box has it.
   */
  async write(text: string): Promise<void> {
    const [firstLine = ""] = text.split("\n");
    await until(`"${firstLine}" in the field`, async () => {
      await this.editor.fill(text);
      return (await this.editor.textContent())?.includes(firstLine.trim().slice(-2));
    });
  }

  /** Sends a message, and waits until it appears in the thread or in its queue. */
  async send(text: string): Promise<void> {
    const [firstLine = ""] = text.split("\n");
    await this.write(text);
    await this.page.getByRole("button", { name: /^(排队)?发送$/, disabled: false }).click();
    const queue = this.page.getByLabel("排队中的消息");
    await this.questions.or(queue).filter({ hasText: firstLine }).first().waitFor();
  }

  /** Sends a message for which the model has these replies, and waits for the end of the turn. */
  async ask(text: string, ...replies: ScriptedReply[]): Promise<void> {
    const { requests } = this.model;
    const earlier = requests.length;
    const idOfLast = async () => (await this.replies.evaluateAll((all) => all.at(-1)?.dataset.messageId)) ?? "";
    const before = await idOfLast();
    this.model.script(...replies);
    await this.send(text);
    // A step may start an editor, so each has its own time limit.
    for (const step of replies.keys())
      await until(`request ${step + 1} of the turn`, () => requests.length > earlier + step);
    await until("the reply", async () => (await idOfLast()) !== before);
    await this.idle();
  }

  async idle(): Promise<void> {
    await this.list.locator("article[aria-busy=true]").first().waitFor({ state: "hidden" });
    await this.stopButton.waitFor({ state: "hidden" });
  }

  async goHome(): Promise<void> {
    await sidebarOf(this.page).getByRole("link", { name: "新建会话" }).click();
    await this.page.getByRole("heading", { name: "今天想完成什么？" }).waitFor();
  }

  async open(title: string): Promise<void> {
    await threadListOf(this.page).getByRole("link", { name: title }).click();
    await this.page.getByRole("heading", { level: 1, name: title }).waitFor();
  }

  async reload(): Promise<void> {
    const { page } = this;
    await page.goto(page.url());
    await this.editor.waitFor();
  }
}
