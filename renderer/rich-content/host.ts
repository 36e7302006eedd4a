import { createContext, useContext, useSyncExternalStore } from "react";
import type { Vocabulary } from "./inline/tokens.ts";
import type { WebFiles } from "./web-files.ts";

/** What the person says by a choice or a form. */
export interface RichReply {
  /** For what is answered only once. */
  readonly key?: string;
  readonly text: string;
  /** For the agent, in place of the text. */
  readonly agentContent?: string;
  /** What was typed into password fields, by the names that stand for it in `agentContent`. */
  readonly secrets?: Readonly<Record<string, string>>;
}

export interface Replies {
  /** Whether it was taken. The host tells the person why not. */
  send(reply: RichReply): Promise<boolean>;
  /** The text that was sent under a key, unless it has been taken back. */
  sent(key: string): string | undefined;
  subscribe(listener: () => void): () => void;
}

/** What rich content needs of the page around it. Whatever is missing is shown without its action. */
export interface RichContentHost {
  /** What is drawn is copied into a document: as vectors, and at once as it will be in the end. */
  readonly isStill?: boolean;
  readonly vocabulary?: Vocabulary;
  /** The folder in which relative paths start, for a text that names none. */
  readonly basePath?: string;
  readonly copyText?: (text: string) => Promise<boolean>;
  /** The route of this page that a link names, if any. */
  readonly resolveInAppRoute?: (target: string) => string | undefined;
  readonly navigate?: (route: string) => void;
  /** Takes a plain click on a web link, which would otherwise open a new window. */
  readonly onOpenExternalLink?: (url: string, title?: string) => void;
  /** The address from which the page may load a local file. */
  readonly fileUrl?: (path: string) => string;
  /** Without them, nothing from the web is shown. */
  readonly webFiles?: WebFiles;
  readonly openFile?: (path: string) => void;
  /** Hears of each file that a link on the screen would open. */
  readonly expectFile?: (path: string) => void;
  readonly replies?: Replies;
  /** The person wants no forms. What says so stands in their place. */
  readonly hidesForms?: boolean | undefined;
}

/** Give it a value that keeps its identity: every message redraws with it. */
export const RichContentProvider = createContext<RichContentHost>({});

export function useHost(): RichContentHost {
  return useContext(RichContentProvider);
}

const never = () => () => {};

export function useSentReply(key: string): string | undefined {
  const { replies } = useHost();
  const read = () => replies?.sent(key);
  return useSyncExternalStore(replies?.subscribe ?? never, read, read);
}
