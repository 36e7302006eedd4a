import { createContext } from "react";

/** How the words and links of one text are treated. */
export interface TextOptions {
  /** The folder against which relative references are resolved. */
  readonly basePath?: string;
  /** Skills and quick actions become chips, and mentions are left alone. */
  readonly enableSkillAndQuickActionTokens?: boolean;
  readonly searchHighlightQuery?: string;
  /** Bare web addresses stay plain text. */
  readonly disableLinkify?: boolean;
  readonly paragraphClassName?: string;
}

export const TextOptionsContext = createContext<TextOptions>({});

/** A link holds no further links. */
export const InsideLinkContext = createContext(false);
