import { lazy } from "react";

/** Shows any text with syntax highlighting. */
export const CodePreview = lazy(async () => ({ default: (await import("./code-preview.tsx")).CodePreview }));

/**
 * Shows texts that can't be displayed in their own format. They aren't highlighted, since that could take just as long.
 */
export const PlainPreview = lazy(async () => ({ default: (await import("./code-preview.tsx")).PlainPreview }));
