/** Chooses among the installed Chromium-family browsers that the platform can drive. */
import { installedBrowsers } from "./installed-browsers.mjs";
import { readMacDefault } from "./mac-links.ts";

type Environment = Readonly<Record<string, string | undefined>>;

/** The kinds of browsers. Each has its own policies by which a company may prevent programs from controlling it. */
type BrowserKind = "chromium" | "chrome" | "edge";

export function browserKind(path: string): BrowserKind {
  if (/ms ?edge|microsoft[- ]edge/i.test(path)) return "edge";
  return /chromium/i.test(path) ? "chromium" : "chrome";
}

/**
 * Finds the paths of the installed browsers, with the best first and one of each kind. On macOS, the person's default
 * browser is the last one, since links for it could open in ours.
 */
export function findBrowsers(env: Environment = process.env, system = process.platform): string[] {
  const found = installedBrowsers(env, system);
  const kinds = found.map(browserKind);
  const browsers = found.filter((path, at) => kinds.indexOf(browserKind(path)) === at);
  if (system !== "darwin" || browsers.length < 2) return browsers;
  const isDefault = readMacDefault();
  return [...browsers.filter((path) => !isDefault(path)), ...browsers.filter(isDefault)];
}

export function findBrowser(env?: Environment, system?: NodeJS.Platform): string | undefined {
  return findBrowsers(env, system)[0];
}
