/**
 * Permissions of pages. A view is a frame with another origin than its window, so it only has the permissions in its
 * frame's policy, which applies to the origin that the program has loaded.
 */

/** The names of each permission in a frame's policy, and in the browser's settings if it would prompt otherwise. */
const PERMISSIONS = {
  microphone: { setting: "microphone" },
  camera: { setting: "camera" },
  geolocation: { setting: "geolocation" },
  "clipboard-read": { setting: "clipboard-read" },
  "local-fonts": { setting: "local-fonts" },
  "clipboard-write": { byDefault: true },
  /** Allows requests to loopback addresses from other pages, such as page files. */
  "loopback-network": { setting: "loopback-network", byDefault: true },
  fullscreen: { byDefault: true },
  /** The person chooses what to share in the browser's own dialog. */
  "display-capture": {},
} satisfies Record<string, PermissionTraits>;

interface PermissionTraits {
  readonly setting?: string;
  /** Whether the permission is granted in a session without a permission handler. */
  readonly byDefault?: boolean;
}

export type Permission = keyof typeof PERMISSIONS;
export type PermissionHandler = (permission: Permission, url: string) => boolean;

export interface Grants {
  /** The `allow` attribute of the view's frame. */
  readonly framePolicy: string;
  readonly settings: readonly string[];
}

export function grantsFor(permits: PermissionHandler | undefined, url: string, origin: string): Grants {
  const all = Object.entries(PERMISSIONS) as [Permission, PermissionTraits][];
  const granted = all.filter(([name, traits]) => (permits ? permits(name, url) : traits.byDefault));
  return {
    framePolicy: ["autoplay *", ...granted.map(([name]) => `${name} ${origin}`)].join("; "),
    settings: granted.flatMap(([, traits]) => traits.setting ?? []),
  };
}
