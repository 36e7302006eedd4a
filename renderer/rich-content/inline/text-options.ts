import { createContext } from "react";

/** Options for the texts and links of a message. */
export interface TextOptions {
  /** The folder for relative references. */
  readonly basePath?: string;
  /** Shows skills and quick actions as chips, and ignores mentions. */
  readonly enableSkillAndQuickActionTokens?: boolean;
  readonly searchHighlightQuery?: string;
  /** Doesn't turn plain web addresses into links. */
  readonly disableLinkify?: boolean;
  readonly paragraphClassName?: string;
}

export const TextOptionsContext = createContext<TextOptions>({});

/** Whether the content is within a link, where no further links are created. */
export const InsideLinkContext = createContext(false);
