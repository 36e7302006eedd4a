/**
 * Finds file names that must not be uploaded, by the rules of the login-activity service. Without the service, all
 * files are allowed.
 */
import { basename } from "node:path";
import { z } from "zod";
import { requestJson } from "./json-request.ts";

const CACHE_TTL_MS = 86_400_000;
const FAILURE_CACHE_TTL_MS = 10_800_000;
const HTTP_TIMEOUT_MS = 5000;

const word = z.string().catch("");
const item = z.object({ zhWord: word, enWord: word }).catch({ zhWord: "", enWord: "" });
const scene = z.object({ sceneName: z.string(), blacklist: z.array(item) }).catch({ sceneName: "", blacklist: [] });
const rulesSchema = z.object({ status: z.literal(200), success: z.literal(true), data: z.array(scene) });

export class SensitiveNames {
  readonly #setting: (key: string) => string | undefined;
  #cache: { readonly words: readonly string[]; readonly fetchedAt: number } | undefined;

  /** `setting` returns the deployment's value of a setting that the environment doesn't contain. */
  constructor(setting: (key: string) => string | undefined) {
    this.#setting = setting;
  }

  /** Returns the paths that must not be uploaded, in the given order. */
  async checkBlacklistFiles(paths: readonly string[]): Promise<string[]> {
    if (paths.length === 0 || !this.#serviceAddress()) return [];
    const words = (await this.#words()).map((text) => text.toLowerCase());
    return paths.filter((path) => {
      const name = basename(path).toLowerCase();
      return words.some((text) => text.includes(name) || name.includes(text));
    });
  }

  async fetchBlacklist(): Promise<string[]> {
    const token = this.#token();
    const headers = {
      ...(token && { Authorization: `Bearer ${token}` }),
      Accept: "application/json",
      "X-Quorvel-User": process.env.QUORVEL_USER_ID || "system",
    };
    const url = new URL("/api/desensitive/black-rule", this.#serviceAddress());
    const rules = rulesSchema.safeParse(await requestJson(url, { headers, timeout: HTTP_TIMEOUT_MS })).data;
    return (rules?.data ?? [])
      .filter(({ sceneName }) => /文件|filename/i.test(sceneName))
      .flatMap(({ blacklist }) => blacklist.map(({ zhWord, enWord }) => (zhWord || enWord).trim()))
      .filter(Boolean);
  }

  async #words(): Promise<readonly string[]> {
    const cache = this.#cache;
    const lifetime = cache?.words.length ? CACHE_TTL_MS : FAILURE_CACHE_TTL_MS;
    if (cache && Date.now() - cache.fetchedAt < lifetime) return cache.words;
    const words = await this.fetchBlacklist();
    this.#cache = { words, fetchedAt: Date.now() };
    return words;
  }

  /** The service's address. If it is empty or blank, the check is switched off. */
  #serviceAddress(): string {
    const address = process.env.QUORVEL_LOGIN_STATS_URL || this.#setting("QUORVEL_LOGIN_STATS_DEFAULT_URL") || "";
    return address.trim().replace(/\/+$/, "");
  }

  /** The token. References to the credential store can't be resolved in this process. */
  #token(): string | undefined {
    const token = process.env.QUORVEL_LOGIN_STATS_TOKEN?.trim();
    return token && !token.startsWith("wincred://") ? token : this.#setting("QUORVEL_LOGIN_STATS_DEFAULT_TOKEN");
  }
}
