import { isOneOf, orElse, runUnobserved } from "../../../shared/index.ts";
import "./tokens.css";

export const THEMES = ["business", "warm", "dark"] as const;
export type Theme = (typeof THEMES)[number];

const KEY = "quorvel-theme";
const FORMER_KEY = "mossel-ai-theme";
const YEAR_IN_SECONDS = 31_536_000;

/** The parts of a window that are needed for themes. */
interface ThemedPage {
  readonly document: { cookie: string; readonly documentElement: { readonly dataset: DOMStringMap } };
  readonly localStorage: Pick<Storage, "getItem" | "setItem" | "removeItem">;
}

/** Sets all attributes that style sheets and libraries read. */
export function applyTheme(theme: Theme, page: ThemedPage = window): void {
  const mode = theme === "dark" ? "dark" : "light";
  Object.assign(page.document.documentElement.dataset, { uiTheme: theme, theme: mode, colorMode: mode });
}

/** Applies the theme and keeps it for the next visit, unless the browser refuses access to storage and cookies. */
export function chooseTheme(theme: Theme, page: ThemedPage = window): void {
  applyTheme(theme, page);
  runUnobserved(() => {
    page.localStorage.removeItem(FORMER_KEY);
    page.localStorage.setItem(KEY, theme);
  });
  runUnobserved(() => {
    page.document.cookie = `${FORMER_KEY}=; path=/; max-age=0; SameSite=Lax`;
    page.document.cookie = `${KEY}=${theme}; path=/; max-age=${YEAR_IN_SECONDS}; SameSite=Lax`;
  });
}

/** Restores the last theme. A page calls this before it is rendered. */
export function restoreTheme(page: ThemedPage = window): Theme {
  const stored =
    cookieValue(page, KEY) ||
    cookieValue(page, FORMER_KEY) ||
    orElse(() => page.localStorage.getItem(KEY) || page.localStorage.getItem(FORMER_KEY), undefined);
  const candidates = [stored === "default" ? "business" : stored, page.document.documentElement.dataset.uiTheme];
  const theme = candidates.find((candidate) => isOneOf(candidate, THEMES)) ?? "business";
  chooseTheme(theme, page);
  return theme;
}

function cookieValue(page: ThemedPage, key: string): string | undefined {
  return orElse(() => {
    const pieces = page.document.cookie.split(";").map((piece) => piece.trim());
    return decodeURIComponent(pieces.find((piece) => piece.startsWith(`${key}=`))?.slice(key.length + 1) ?? "");
  }, undefined);
}
