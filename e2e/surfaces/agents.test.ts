import * as crypto from "node:crypto";
import { readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { expect, onTestFinished, test } from "vitest";
import { LIVE_MCP_PROCESS_TOKEN_HEADER } from "../../pptx-runtime/mcp/index.ts";
import { connectAgent, postJson } from "../../pptx-runtime/mcp/testing/agent.ts";
import { textBox } from "../../pptx-runtime/mcp/testing/decks.ts";
import { issuePptxArtifactAttestation, readPptxSaveReceipt } from "../../shared/office-tokens/index.ts";
import { answerDialog, startLauncher } from "../driver/index.ts";
import { deckSaying, homeWithoutAutosave, setText, shown, textInFile } from "../slides-host/behind-the-page.ts";
import { ShellPage } from "./shell-page.ts";

/** Runs tests that act as the backend, too. They only run on Linux, where the arguments of a process can be read. */
const asBackend = test.runIf(process.platform === "linux");

async function started() {
  const home = homeWithoutAutosave();
  const launcher = await startLauncher(home);
  const shell = new ShellPage(launcher);
  await shell.replacePage();
  const environment = readFileSync(`/proc/${launcher.services.ApiPid}/environ`, "utf8");
  const secret = /QUORVEL_PPTX_SURFACE_NONCE=([\w-]+)/.exec(environment)?.[1] ?? "";
  const projectPath = home.path("work");
  const claims = {
    projectPath,
    userId: "u",
    saveWorkspacePath: projectPath,
    sourceRole: "output",
    threadId: "t1",
  } as const;
  const attest = (filePath: string, by = secret, at = Date.now()) =>
    issuePptxArtifactAttestation(crypto, by, { ...claims, filePath }, at);
  return { home, launcher, shell, secret, attest };
}

asBackend("an agent has its copy opened beside the thread, saves with a receipt, and switches files", async () => {
  const { home, launcher, shell, secret, attest } = await started();
  const [first, second] = [
    home.write("work/output/a.pptx", deckSaying("A")),
    home.write("work/output/b.pptx", deckSaying("B")),
  ];
  const server = /live MCP listening at (\S+)/.exec(launcher.log)?.[1] ?? "";
  const post = (route: string, body: object) =>
    postJson(server, route, { [LIVE_MCP_PROCESS_TOKEN_HEADER]: secret }, body);
  const usage = { revision: 1, ready: true, owners: [] };
  // The real backend reports its start, and nothing else after that.
  await launcher.logged("a backend reports its tasks");
  await post("/task-usage", { ...usage, generation: "first" });
  const lease = await post("/bootstrap", {
    allowOpen: true,
    clientId: "test",
    workspaceRoot: home.path("work"),
    threadId: "t1",
  });
  const agent = await connectAgent(server, lease.json.capability);
  onTestFinished(agent.close);

  const opening = agent.call("open_pptx", { workingPath: first, requestId: "open" });
  const { requestId, filePath, threadId } = await shell.next("pptx-open-copy");
  expect([filePath, threadId]).toEqual([first, "t1"]);
  const { surfaceId, surfaceEpoch } = await shell.ask({ kind: "open-artifact", attestation: attest(filePath) });
  const surface = { surfaceId, surfaceEpoch };
  await shell.ask({ kind: "complete-mcp-open", requestId, surface, error: null });
  const opened = (await opening).json;
  expect(opened.surface).toMatchObject(surface);

  // The editor has never been visible during these steps.
  await agent.call("apply_ops", {
    slideId: "s_1",
    ops: [{ ...textBox("From the agent"), target: { slide: "s_1" } }],
  });
  expect((await agent.call("snapshot_slide", { slideIndex: 0 })).png).toBeDefined();
  // The saved file stays the agent's working copy.
  const { saveReceipt, workingPath: saved } = (await agent.callAtRevision("save_pptx")).json;
  expect(saved).toBe(first);
  expect(await shell.next("document-saved")).toMatchObject({
    surface,
    path: saved,
    threadId: "t1",
    receipt: saveReceipt,
  });
  const outputHash = crypto.createHash("sha256").update(readFileSync(saved)).digest("hex");
  expect(readPptxSaveReceipt(crypto, secret, saveReceipt)).toMatchObject({ path: saved, outputHash });
  expect(await shell.ask({ kind: "begin-close", surface, reason: "replacement" })).toEqual({
    kind: "task-protected",
  });

  const { editor } = await shell.showNew(saved);
  await setText(editor, "Draft");
  const theirs = deckSaying("Theirs, from another program");
  writeFileSync(saved, theirs);
  const expectedRevision = (await agent.call("ping")).meta.revision;
  expect(await agent.refusal("save_pptx", { expectedRevision })).toContain("modified by another program");
  await editor.page.getByText("自动保存已暂停").waitFor();
  expect(readFileSync(saved).equals(theirs)).toBe(true);
  const saving = editor.ask(({ slidesApi }) => slidesApi.save());
  await answerDialog(launcher.window, "覆盖文件");
  await saving;
  await setText(editor, "By hand ");
  const { documentId, revision } = (await agent.call("get_native_capabilities")).json;
  const switched = await agent.call("switch_file", {
    workingPath: second,
    copyRequestId: "copy",
    requestId: "switch",
    expectedDocumentId: documentId,
    expectedRevision: revision,
  });
  const next = { surfaceId, surfaceEpoch: 2 };
  expect(switched.json).toMatchObject({ status: "ready", surface: next });
  expect(await shell.next("pptx-file-switched")).toMatchObject({
    workingPath: second,
    previousSurface: surface,
    surface: next,
  });
  expect(textInFile(first)).toBe("By hand From the agent");
  await shell.show(await shell.surface("b.pptx"));

  // If a backend crashes during a run, the document can still be edited.
  await agent.call("begin_ai_run", {
    expectedDocumentId: switched.json.documentId,
    expectedRevision: switched.json.revision,
  });
  await editor.page.getByText("AI 正在编辑").waitFor();
  await post("/task-usage", { ...usage, generation: "second" });
  await editor.page.getByText("AI 正在编辑").waitFor({ state: "hidden" });
  await setText(editor, "Regained");
  expect(await shown(editor)).toContain("Regained");
});

asBackend("only a fresh attestation opens a deck, and only a real click hands work to the conversation", async () => {
  const { home, shell, attest } = await started();
  const path = home.write("work/output/a.pptx", deckSaying("A"));
  home.write("private/a.pptx", deckSaying("Private"));
  symlinkSync(home.path("private"), home.path("work/output/link"), "junction");
  const attestation = attest(path);
  await shell.ask({ kind: "open-artifact", attestation });
  const { surface, editor } = await shell.showNew(path);
  for (const [token, refusal] of [
    [attestation, "already consumed"],
    [attest(path, undefined, Date.now() - 61_000), "expired"],
    [attest(path, "the-secret-of-another-launch-0000"), "is invalid"],
    [attest(home.path("work/output/link/a.pptx")), "does not resolve to a project PPTX"],
  ] as const) {
    await expect(shell.ask({ kind: "open-artifact", attestation: token })).rejects.toThrow(refusal);
  }

  expect(await editor.ask(({ slidesRuntime }) => slidesRuntime.requestFactCheck())).toEqual({
    ok: false,
    error: "请在当前文稿中点击事实核查按钮",
  });
  await editor.tab("审阅");
  await editor.button("事实核查").click();
  const check = await shell.next("pptx-factcheck");
  expect(check.surface).toEqual(surface);
  await shell.ask({ kind: "complete-factcheck", requestId: check.requestId, ok: false, error: "请先添加模型" });
  await editor.page.getByTestId("status").getByText("请先添加模型").waitFor();

  await editor.button("翻译").click();
  await editor.page.getByText("日语", { exact: true }).click();
  const preset = await shell.next("pptx-ai-preset");
  const selection = await shell.ask({ kind: "translation-selection", surface });
  expect(preset.translation).toMatchObject({ scope: "current", slideIds: [selection?.currentSlideId] });
  expect(await shell.ask({ kind: "complete-translation", requestId: preset.requestId, ok: true, error: null })).toBe(
    true,
  );

  await editor.click([900, 500]);
  await editor.press("ControlOrMeta+a");
  await editor.button("选区优化").click();
  await editor.page.getByRole("dialog").getByRole("textbox").fill("  改得正式一些 ");
  await editor.page.getByRole("dialog").locator("button[type=submit]").click();
  const { edit, requestId } = await shell.next("pptx-ai-edit");
  expect(edit).toMatchObject({
    instruction: "改得正式一些",
    slideIndex: 0,
    selectedRefs: [{ toolId: expect.any(String) }],
  });
  await shell.ask({ kind: "complete-factcheck", requestId, ok: true, error: null });

  const dialog = { requestId: "task", state: { kind: "task-close-confirm" }, theme: "", themeClass: "" } as const;
  const answer = shell.ask({ kind: "show-close-dialog", dialog });
  await editor.button("仍要关闭").click();
  expect(await answer).toBe("confirm");
});
