import { type UiLanguage, uiLanguageOf } from "../../shared/index.ts";

/** A text for people. A function is called each time the text is shown, so that it has the current language. */
export type Text = string | (() => string);

type Placeholders<Template> = Template extends `${string}{${infer Name}}${infer Rest}`
  ? Name | Placeholders<Rest>
  : never;

type Message<Template> = [Placeholders<Template>] extends [never]
  ? () => string
  : (values: Readonly<Record<Placeholders<Template>, string | number>>) => string;

type MessageTable = Readonly<Record<string, readonly [zh: string, en: string]>>;
type Messages<Table extends MessageTable> = { readonly [Key in keyof Table]: Message<Table[Key][number]> };

let language: UiLanguage = "zh";
const listeners = new Set<() => void>();

export function currentLanguage(): UiLanguage {
  return language;
}

export function setLanguage(tag: string): void {
  language = uiLanguageOf(tag);
  for (const listener of listeners) listener();
}

/**
 * Selects the text for the current language. This is for texts from shared tables. The page's own are in
 * `defineMessages`.
 */
export function inLanguage([zh, en]: readonly [zh: string, en: string]): string {
  return language === "zh" ? zh : en;
}

export function onLanguageChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function defineMessages<const Table extends MessageTable>(table: Table): Messages<Table> {
  const entries = Object.entries(table).map(([key, [zh, en]]) => [
    key,
    (values?: Readonly<Record<string, string | number>>) =>
      inLanguage([zh, en]).replace(/\{(\w+)\}/g, (whole, name: string) => String(values?.[name] ?? whole)),
  ]);
  return Object.fromEntries(entries);
}

export function textOf(text: Text): string {
  return typeof text === "string" ? text : text();
}
