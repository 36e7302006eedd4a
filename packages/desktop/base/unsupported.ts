/** Features that a program may ask of a desktop, but that a browser can't provide. */

const REASONS = {
  tray: "This desktop offers no tray that the program can reach",
  "global-shortcut": "A browser hears keys only in its own windows",
  "application-menu": "The menu bar belongs to the browser",
  badge: "The dock and taskbar icon belongs to the browser",
  "flash-frame": "The taskbar button belongs to the browser",
  frameless: "A browser window always has its frame",
  transparent: "A browser window is always opaque",
  "always-on-top": "A browser window cannot stay above the others",
  "click-through": "A browser window always takes the pointer",
  "skip-taskbar": "Only an X11 window manager takes a browser window off the taskbar",
  modal: "A browser window cannot be modal to another",
  "fixed-size": "A browser window can always be resized",
  "show-inactive": "A browser window takes the focus when it opens",
  "microphone-status": "The system asks for, and knows of, the browser's use of the microphone, not the program's",
  "about-panel": "The about panel is the browser's",
  "cursor-position": "A browser sees the pointer only over its own windows",
  "capture-sources": "Only the browser's own picker lists screens and windows",
  "session-proxy": "All sessions share the proxy that the application was started with",
  "app-identity": "Windows and notifications carry the browser's identity",
  "scheme-registration": "The system did not take the program as the scheme's handler",
  "crash-reporter": "Crash dumps are the browser's own affair",
  "developer-tools": "This browser cannot open its developer tools on request",
  notifications: "The system did not show the notification",
  "string-encryption": "The system offers no key store",
  "sleep-blocking": "The system offers no way to keep the display awake",
} as const;

export type Facility = keyof typeof REASONS;

/** The answer to a call that this desktop doesn't support. Nothing was done. */
export interface Unsupported {
  readonly ok: false;
  readonly code: "DESKTOP_UNSUPPORTED";
  readonly facility: Facility;
  readonly message: string;
}

export function unsupported(facility: Facility): Unsupported {
  return { ok: false, code: "DESKTOP_UNSUPPORTED", facility, message: REASONS[facility] };
}
