import { createContext, useContext, useSyncExternalStore } from "react";
import type { Vocabulary } from "./inline/tokens.ts";
import type { WebFiles } from "./web-files.ts";

/** The answer that a choice or a form sends. */
interface RichReply {
  /** Identifies a question that can only be answered once. */
  readonly key?: string;
  readonly text: string;
  /** The text for the agent, if it differs from the visible one. */
  readonly agentContent?: string;
  /** The contents of password fields by their placeholders in `agentContent`. */
  readonly secrets?: Readonly<Record<string, string>>;
}

export interface Replies {
  /** Returns whether the answer was accepted. If it wasn't, the host tells the person why. */
  send(reply: RichReply): Promise<boolean>;
  /** The text that was sent with a key, unless it was taken back. */
  sent(key: string): string | undefined;
  subscribe(listener: () => void): () => void;
}

/**
 * The functions that rich content needs from the page around it. Content is shown without the actions for which a
 * function is missing.
 */
export interface RichContentHost {
  /** The content is rendered for a document: diagrams as vectors, and everything immediately in its final state. */
  readonly isStill?: boolean;
  readonly vocabulary?: Vocabulary;
  /** The folder for relative paths, if the text doesn't have one of its own. */
  readonly basePath?: string;
  readonly copyText?: (text: string) => Promise<boolean>;
  /** Returns the route of this page to which a link leads, if any. */
  readonly resolveInAppRoute?: (target: string) => string | undefined;
  readonly navigate?: (route: string) => void;
  /** Handles a click on a link to the web, which would otherwise open a new window. */
  readonly onOpenExternalLink?: (url: string, title?: string) => void;
  /** Returns the address from which the page can load a local file. */
  readonly fileUrl?: (path: string) => string;
  /** Loads files from the web. Without it, they aren't shown. */
  readonly webFiles?: WebFiles;
  readonly openFile?: (path: string) => void;
  /** Called for each file that a visible link would open. */
  readonly expectFile?: (path: string) => void;
  readonly replies?: Replies;
  /** The person has disabled forms, so a notice is shown instead. */
  readonly hidesForms?: boolean | undefined;
}

/** The value must keep its identity, since a change renders all messages again. */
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
