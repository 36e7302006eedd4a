import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { startProxy } from "../../backend/network/testing/proxy-server.ts";
import { startWebServer } from "../../packages/desktop/testing/web-server.ts";
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";
import { threadWithFiles } from "./preview-samples.ts";
import { fence, richFence, surface } from "./rich-samples.ts";

/** Stands for a program of another user on this computer. It notices every connection, whatever is sent. */
async function stranger() {
  const heard: string[] = [];
  const server = createServer((socket) => {
    socket.on("error", () => {});
    socket.on("data", (bytes) => heard.push(bytes.toString("latin1")));
    heard.push("connected");
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  onTestFinished(() => void server.close());
  return { heard, port: (server.address() as AddressInfo).port };
}

/** A text that uses every way of embedding something from an address. */
function textNaming(address: string): string {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9">
    <style>@import url("${address}/css"); rect { fill: url("${address}/fill") }</style>
    <image href="${address}/svg" width="9" height="9"/><rect width="9" height="9"/></svg>`;
  const widget = `<img src="${address}/widget"><script>
    fetch("${address}/fetch");
    new WebSocket("${address.replace("http", "ws")}");
    location = "${address}/away";</script>`;
  return [
    `![图](${address}/markdown) <img src="${address}/html"> $\\includegraphics{${address}/formula}$`,
    fence("svg", svg),
    fence("mermaid", `flowchart LR\n  A@{ img: "${address}/node", h: 60 } --> B["<img src='${address}/label'>"]`),
    fence("echarts", JSON.stringify({ graphic: { type: "image", style: { image: `${address}/chart` } } })),
    richFence(
      { id: "g", kind: "media_gallery", v: 1, items: [{ url: `${address}/gallery` }] },
      { id: "a", kind: "audio", v: 1, url: `${address}/audio` },
      { id: "h", kind: "html_widget", v: 1, html: widget },
    ),
    surface({ root: { Image: { url: { literalString: `${address}/surface` } } } }),
    "到此为止",
  ].join("\n\n");
}

test("texts and previewed files can't send requests to other programs on this computer", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const { heard, port } = await stranger();
  const text = ["https", "http"].map((scheme) => textNaming(`${scheme}://127.0.0.1:${port}`)).join("\n\n");
  const html = `<link rel="stylesheet" href="https://127.0.0.1:${port}/css"><img src="http://127.0.0.1:${port}/img">页面`;
  const { open, panel } = await threadWithFiles(chat, { "说明.md": text, "网页.html": html }, ["说明.md", "网页.html"]);
  await chat.ask("看看", { text });
  await chat.replies.getByText("到此为止").last().waitFor();
  await open("说明.md");
  await panel.getByText("到此为止").last().waitFor();
  await panel.locator('iframe[title="示意图"]').last().waitFor();
  await open("网页.html");
  await panel.getByRole("toolbar").getByText("已阻止联网").waitFor();
  expect(heard).toEqual([]);
  // The page's content security policy blocks some of these addresses, which the browser reports as problems.
  for (const { problems } of home.programs) problems.length = 0;
});

test("a picture from the web comes when the person asks for it, and those of an allowed site by themselves", async () => {
  const chat = await startChat(testHome());
  const { page } = chat;
  const web = await startWebServer((_request, response) => {
    response.writeHead(200, { "Content-Type": "image/png" }).end(Buffer.from(TINY_PNG));
  });
  const proxy = await startProxy({ targetPort: Number(new URL(web.origin).port) });
  onTestFinished(() => proxy.close().finally(web.close));
  const form = { mode: "custom", hostname: "localhost", port: `${proxy.port}`, exceptions: "" } as const;
  await askBackend(page, "saveProxyConfig", { body: { ...form, authEnabled: false, username: "" } });

  const [first, second] = ["http://pictures.example/1.png?secret", "http://pictures.example/2.png"];
  await chat.ask("找图", { text: `![第一张](${first}) ![第二张](${second})` });
  await chat.replies.getByText("pictures.example").first().waitFor();
  expect(proxy.asked).toEqual([]);
  await chat.replies.getByRole("button", { name: "加载", exact: true }).first().click();
  await chat.replies.getByRole("img", { name: "第一张" }).waitFor();
  expect(proxy.asked).toEqual([`GET ${first}`]);
  await chat.replies.getByRole("button", { name: "始终加载此网站" }).click();
  await chat.replies.getByRole("img", { name: "第二张" }).waitFor();
  await chat.ask("再来", { text: "![第三张](http://pictures.example/3.png)" });
  await chat.replies.getByRole("img", { name: "第三张" }).waitFor();
});
