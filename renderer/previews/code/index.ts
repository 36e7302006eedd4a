import { lazy } from "react";

/** Any text, line by line. */
export const CodePreview = lazy(async () => ({ default: (await import("./code-preview.tsx")).CodePreview }));

/** For what can't be shown as what it is: colouring it might take as long. */
export const PlainPreview = lazy(async () => ({ default: (await import("./code-preview.tsx")).PlainPreview }));
