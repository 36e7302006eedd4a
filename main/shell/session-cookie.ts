/**
 * Keeps a person logged in when they switch between the two Windows versions of the program, which can't read each
 * other's cookies. Both store the session cookie in one file, encrypted by the system. Nothing here fails or logs the
 * cookie.
 */
import { existsSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { CookieJar } from "@quorvel/desktop";
import { rename } from "@quorvel/service-host/held-files";
import { z } from "zod";
import { compact, errorMessage } from "../../shared/index.ts";
import { appendLog, type Installation, resolveLumaroUserDataRoot } from "../base/index.ts";
import { runNativeDpapiHelper } from "../services/index.ts";

const SESSION_COOKIE_NAME = "qv_sid";
const MAGIC_LINE = "QV-DPAPI-1\n";
const PERSIST_INTERVAL_MS = 5 * 60_000;

const storedSchema = z.object({ value: z.string().min(1), expires: z.number().optional().catch(undefined) });
type StoredCookie = z.infer<typeof storedSchema>;

interface CookieSurroundings {
  readonly app: { readonly cookies: Pick<CookieJar, "get" | "set"> };
  readonly installation: Installation;
}

/** Restores the stored cookie, unless the session has one already. */
export async function injectMigratedSessionCookie({ app, installation }: CookieSurroundings, pageUrl: string) {
  await orWarn("inject failed", async () => {
    const own = { url: originOf(pageUrl), name: SESSION_COOKIE_NAME };
    if ((await app.cookies.get(own)).length > 0) return;
    const stored = await orWarn("failed to read migrated cookie", () => readMigratedSessionCookie(installation));
    if (!stored) return;
    const { value, expires } = stored;
    const traits = { secure: true, httpOnly: true, sameSite: "Strict", path: "/" } as const;
    await app.cookies.set({ ...own, value, ...traits, ...(expires && { expires }) });
    appendLog("[session-migration] injected qv_sid from shared file", "INFO", "session-migration");
  });
}

/** Stores the session's cookie. It is never stored without encryption, so this only works on Windows. */
export async function persistCurrentSessionCookie({ app, installation }: CookieSurroundings, pageUrl: string) {
  if (installation.system !== "win32") return;
  const own = { url: originOf(pageUrl), name: SESSION_COOKIE_NAME };
  const [cookie] = (await orWarn("persist failed", () => app.cookies.get(own))) ?? [];
  if (!cookie?.value) return;
  const stored = compact({ value: cookie.value, expires: cookie.expires });
  await orWarn("failed to write migrated cookie", () => writeMigratedSessionCookie(stored, installation));
}

/** Stores the cookie now, and repeatedly while the program runs. */
export function keepSessionCookiePersisted(surroundings: CookieSurroundings, pageUrl: () => string): void {
  const persist = () => void persistCurrentSessionCookie(surroundings, pageUrl());
  persist();
  setInterval(persist, PERSIST_INTERVAL_MS).unref();
}

async function readMigratedSessionCookie(installation: Installation): Promise<StoredCookie | undefined> {
  if (!existsSync(sharedFile())) return undefined;
  const content = await readFile(sharedFile(), "utf8");
  const isProtected = installation.system === "win32" && content.startsWith(MAGIC_LINE);
  const text = isProtected ? await dpapiUnprotect(content, installation) : content;
  try {
    return storedSchema.safeParse(JSON.parse(text)).data;
  } catch {
    // The parser's own message would contain a part of the file.
    throw new Error("the file is not valid JSON");
  }
}

async function writeMigratedSessionCookie(cookie: StoredCookie, installation: Installation): Promise<void> {
  const path = sharedFile();
  await mkdir(dirname(path), { recursive: true });
  await writeFile(`${path}.tmp`, await dpapiProtect(JSON.stringify(cookie), installation));
  await rename(`${path}.tmp`, path);
}

async function dpapiProtect(text: string, installation: Installation): Promise<string> {
  const inputBase64 = Buffer.from(text).toString("base64");
  return MAGIC_LINE + (await runNativeDpapiHelper({ installation, mode: "dpapi-protect", inputBase64 }));
}

async function dpapiUnprotect(content: string, installation: Installation): Promise<string> {
  const inputBase64 = content.slice(MAGIC_LINE.length).trim();
  return Buffer.from(
    await runNativeDpapiHelper({ installation, mode: "dpapi-unprotect", inputBase64 }),
    "base64",
  ).toString();
}

function sharedFile(): string {
  return join(resolveLumaroUserDataRoot(), "session.cookie");
}

/** The origin of a page. The cookie is bound to its port, since the page sends its requests there. */
function originOf(pageUrl: string): string {
  return URL.canParse(pageUrl) ? new URL(pageUrl).origin : "https://127.0.0.1";
}

async function orWarn<Result>(failure: string, work: () => Promise<Result>): Promise<Result | undefined> {
  try {
    return await work();
  } catch (error) {
    appendLog(`[session-migration] ${failure}: ${errorMessage(error)}`, "WARN", "session-migration");
    return undefined;
  }
}
