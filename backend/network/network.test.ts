import { execFile } from "node:child_process";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import tls from "node:tls";
import { promisify } from "node:util";
import { afterAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { launcherProxy } from "../../main/base/index.ts";
import { recordingTools } from "../../packages/desktop/testing/recording-tools.ts";
import type { ProxyConfig } from "../../shared/conversation/index.ts";
import { answered, filesHolding, temporaryFolder, threadWithModel } from "../testing/rig.ts";
import { bypassesProxy } from "./exceptions.ts";
import { readSystemProxy } from "./system-proxy.mjs";
import { startProxy } from "./testing/proxy-server.ts";

const PASSWORD = "pr0xy-s3cret:7";
const FORM = {
  mode: "custom",
  hostname: "localhost",
  port: "1",
  exceptions: " *.corp；10.0.0.0/8 ",
  authEnabled: false,
  username: "",
} as const;

for (const name of ["http_proxy", "https_proxy", "all_proxy", "no_proxy"]) {
  vi.stubEnv(name, "");
  vi.stubEnv(name.toUpperCase(), "");
}
afterAll(() => void vi.unstubAllEnvs());

async function officeNetwork(login?: string) {
  const configFolder = temporaryFolder();
  const rig = await threadWithModel({ configFolder });
  const proxy = await startProxy({ targetPort: Number(new URL(rig.model.url).port), login });
  onTestFinished(() => proxy.close());
  const { client, model, id } = rig;
  const [own] = (await client.call("listModels", {})).models;
  const moveModel = (baseUrl: string) =>
    client.call("changeModel", { params: { id: own?.id ?? "" }, body: { baseUrl, apiKey: "k" } });
  const ask = async () => {
    model.script({ text: "到了" });
    await client.send(id, "在吗");
    return answered(client, id);
  };
  const save = (body: object) => client.call("saveProxyConfig", { body: { ...FORM, port: `${proxy.port}`, ...body } });
  return { ...rig, proxy, moveModel, ask, save, configFolder };
}

test("models are reached through the proxy, and only the proxy gets its password", async () => {
  const { proxy, moveModel, ask, save, client, dataRoot, restart } = await officeNetwork(`li.na:${PASSWORD}`);
  await save({});
  for (const address of ["https://models.example.com", "http://models.example.com"]) {
    await moveModel(address);
    expect(await ask()).toMatchObject({ extra: { errorFallback: { error_code: "PROXY_UNAUTHORIZED" } } });
  }

  const login = { authEnabled: true, username: "li.na" };
  await expect(save(login)).rejects.toThrow("PROXY_PASSWORD_REQUIRED");
  const saved = await save({ ...login, password: PASSWORD });
  expect(saved).toMatchObject({ hasPassword: true, exceptions: "*.corp, 10.0.0.0/8" });
  expect(JSON.stringify(saved)).not.toContain(PASSWORD);
  expect(await ask()).toMatchObject({ content: "到了" });
  expect(proxy.asked.at(-1)).toBe("POST http://models.example.com/chat/completions");
  expect(filesHolding(dataRoot, PASSWORD)).toEqual([]);

  // The conversation continues after a restart, and after the proxy was off for a while, but the login is never sent to
  // another proxy.
  await restart();
  await save({ ...login, mode: "none" });
  await save(login);
  expect(await ask()).toMatchObject({ content: "到了" });
  await expect(save({ ...login, hostname: "elsewhere" })).rejects.toThrow("PROXY_PASSWORD_REQUIRED");
  await expect(client.call("saveProxyConfig", { body: { ...FORM, hostname: "a\nenabled=true" } })).rejects.toThrow(
    "INVALID_REQUEST",
  );

  // HTTPS uses a tunnel, but the model behind it doesn't support HTTPS.
  await moveModel("https://models.example.com");
  expect(await ask()).toMatchObject({ extra: { errorFallback: { error_code: "PROXY_UNREACHABLE" } } });
  expect(proxy.asked.at(-1)).toBe("CONNECT models.example.com:443");
});

test("the thread reports a proxy that can't be reached, and local models don't use it", async () => {
  const { proxy, model, moveModel, ask, save } = await officeNetwork();
  await proxy.close();
  await save({});
  // This status comes from a proxy that isn't configured.
  model.script({ status: 407 });
  expect(await ask()).toMatchObject({ extra: { errorFallback: { error_code: "PROXY_UNAUTHORIZED" } } });
  expect(await ask()).toMatchObject({ content: "到了" });
  await moveModel("https://models.example.com");
  const rawError = expect.stringContaining("ECONNREFUSED");
  expect(await ask()).toMatchObject({ extra: { errorFallback: { error_code: "PROXY_UNREACHABLE", rawError } } });
  expect(model.requests).toHaveLength(2);
});

test("an untrusted certificate of a model's server or of a gateway is reported", async () => {
  const { client, moveModel, ask, save } = await officeNetwork();
  // The backend's own certificate is one that only the desktop trusts.
  const gateway = await startProxy({ targetPort: Number(new URL(client.url).port) });
  onTestFinished(() => gateway.close());
  await save({ port: `${gateway.port}` });
  for (const address of [client.url, "https://models.example.com"]) {
    await moveModel(address);
    const error_msg = expect.stringContaining("证书");
    expect(await ask()).toMatchObject({ extra: { errorFallback: { error_msg } } });
  }
});

test.skipIf(!("setDefaultCACertificates" in tls))("a certificate that only the system knows is trusted", async () => {
  const { client, dataRoot } = await threadWithModel();
  const script = `import { trustSystemCertificates } from "./system-certificates.ts";
    const status = () => fetch("${client.url}").then((answer) => answer.status, (error) => error.cause.code);
    const before = await status();
    await trustSystemCertificates();
    console.log(before, await status());
    process.exit();`;
  const args = ["--import", "tsx", "--input-type=module", "--eval", script];
  const env = { ...process.env, SSL_CERT_FILE: join(dataRoot, "backend", "certificate.pem") };
  const { stdout } = await promisify(execFile)(process.execPath, args, { env, cwd: import.meta.dirname });
  expect(stdout).toMatch(/^DEPTH_ZERO_SELF_SIGNED_CERT \d+\n$/);
});

test("the launcher gets the proxy at each save and start", async () => {
  const { save, restart, configFolder } = await officeNetwork();
  const folder = join(configFolder, "proxy-config-nodejs");
  expect(launcherProxy(configFolder)).toEqual({});
  await save({ hostname: "proxy", port: "80", authEnabled: true, username: "li.na", password: PASSWORD });
  rmSync(folder, { recursive: true });
  await restart();
  expect(launcherProxy(configFolder)).toEqual({
    proxy: { server: "http://proxy:80", bypass: ["*.corp", "10.0.0.0/8", "localhost", "127.0.0.1"] },
  });
  expect(readFileSync(join(folder, "Config", "launcher-proxy-hint.conf"), "utf8")).not.toMatch(/li\.na|s3cret/);
  await save({ mode: "none" });
  expect(launcherProxy(configFolder)).toEqual({ proxy: "direct" });
  await save({ mode: "system" });
  expect(existsSync(join(folder, "Config", "launcher-proxy-hint.conf"))).toBe(false);
});

test.each([
  ["https://127.0.0.9", "", true],
  ["http://[::1]:8", "", true],
  ["https://models.example.com", "example.com", false],
  ["https://models.example.com", ".Example.com", true],
  ["https://models-example.com", "*.example.com", false],
  ["https://models.example.com", "models.example.com:443", true],
  ["https://models.example.com:8443", "models.example.com:443", false],
  ["http://169.254.7.7", "169.254/16", true],
  ["http://172.32.0.1", "172.16.0.0/12", false],
  ["http://10.example.com", "10.0.0.0/8", false],
  ["http://[fd00::1]", "fd00::/8", true],
  ["http://ollama:11434", "<local>", true],
  ["http://models.example.com", "<local>", false],
  ["http://models.example.com", "*", true],
])("%s with the exceptions %j goes direct: %s", (url, exceptions, direct) => {
  expect(bypassesProxy(new URL(url), exceptions.split(","))).toBe(direct);
});

describe.skipIf(process.platform === "win32")("the system's proxy", () => {
  const REGISTRY = `
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings
    ProxyEnable    REG_DWORD    0x1
    ProxyServer    REG_SZ    http=web:80;https=tls:443
    ProxyOverride    REG_SZ    *.corp;<local>`;
  const SERVICES = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : 169.254/16
  }
  HTTPEnable : 0
  HTTPSEnable : 1
  HTTPSPort : 443
  HTTPSProxy : tls
}`;
  const GNOME = `org.gnome.system.proxy ignore-hosts ['corp', '10.0.0.0/8']
org.gnome.system.proxy mode 'manual'
org.gnome.system.proxy.http host 'web'
org.gnome.system.proxy.http port 80
org.gnome.system.proxy.https host 'tls'
org.gnome.system.proxy.https port 443`;
  const PLASMA = "[Proxy Settings]\nNoProxyFor=corp\nProxyType=1\nhttpProxy=http://web 80\nhttpsProxy=http://tls:443\n";
  const both = { http: "http://web:80", https: "http://tls:443" };

  test.each([
    ["win32", {}, { ...both, exceptions: ["*.corp", "<local>"] }],
    ["darwin", {}, { https: both.https, exceptions: ["*.local", "169.254/16"] }],
    ["linux", {}, { ...both, exceptions: ["corp", ".corp", "10.0.0.0/8"] }],
    ["linux", { XDG_CURRENT_DESKTOP: "KDE" }, { ...both, exceptions: ["corp", ".corp"] }],
    ["linux", { http_proxy: "web:80", NO_PROXY: "corp" }, { http: both.http, https: both.http }],
    ["linux", { ALL_PROXY: "socks5://socks:1" }, { http: undefined }],
  ] as const)("of %s with %j", async (system, env, proxy) => {
    const tools = recordingTools();
    for (const [name, output] of Object.entries({ reg: REGISTRY, scutil: SERVICES, gsettings: GNOME })) {
      tools.install(name, `cat <<'END'\n${output}\nEND`);
    }
    writeFileSync(join(tools.home, "kioslaverc"), PLASMA);
    expect(await readSystemProxy(system, { XDG_CONFIG_HOME: tools.home, ...env })).toMatchObject(proxy);
  });

  test("is found on Windows even if the registry tools are forbidden", async () => {
    const tools = recordingTools();
    tools.install("reg", "exit 1");
    const lines = ["", "ProxyEnable   : 1", "ProxyServer   : gateway:80", "ProxyOverride : ", "AutoConfigURL : ", ""];
    tools.install("powershell.exe", `cat <<'END'\n${lines.join("\r\n")}\nEND`);
    const proxy = { http: "http://gateway:80", https: "http://gateway:80", exceptions: [], isScripted: false };
    expect(await readSystemProxy("win32", {})).toEqual(proxy);
  });

  test("is reported as unsupported if it is determined by a script", async () => {
    const tools = recordingTools();
    tools.install("gsettings", `echo "org.gnome.system.proxy mode 'auto'"`);
    tools.install("scutil", 'echo "  ProxyAutoConfigEnable : 1"');
    const { client } = await threadWithModel();
    const { system }: ProxyConfig = await client.call("proxyConfig", {});
    expect(system).toEqual({ address: "", isScripted: true });
  });
});
