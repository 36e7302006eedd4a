/** The proxy for requests to the internet. */
import { z } from "zod";

export const PROXY_MODES = ["none", "system", "custom"] as const;

/**
 * The host of a proxy. Whole addresses and line breaks, which would end a line of the hint file, are refused. IPv6
 * addresses have brackets.
 */
export const PROXY_HOST = /^([\p{L}\p{N}._-]+|\[[\da-f:.]+\])$/iu;

export function isPort(text: string): boolean {
  return /^\d{1,5}$/.test(text) && Number(text) >= 1 && Number(text) <= 65_535;
}

const ProxyTargetSchema = z.object({
  mode: z.enum(PROXY_MODES),
  /** These two are only used in the mode "custom". */
  hostname: z.string().trim().max(255),
  port: z.string().trim().max(5),
});
type ProxyTarget = z.infer<typeof ProxyTargetSchema>;

const ProxySettingsSchema = ProxyTargetSchema.extend({
  /** Hosts that are reached without the proxy, separated by commas: `example.com`, `*.example.com`, `10.0.0.0/8`. */
  exceptions: z
    .string()
    .max(4000)
    .transform((text) =>
      text
        .split(/[\s,;，；、]+/)
        .filter(Boolean)
        .join(", "),
    ),
  authEnabled: z.boolean(),
  username: z.string().trim().max(255),
});
/** The settings as they are stored. */
export type ProxySettings = z.infer<typeof ProxySettingsSchema>;

/** If the password is left out, the one that is stored for this proxy remains. */
export const ProxyChangeSchema = ProxySettingsSchema.extend({ password: z.string().max(1024).optional() }).refine(
  ({ mode, hostname, port }) => mode !== "custom" || (PROXY_HOST.test(hostname) && isPort(port)),
);

export const ProxyConfigSchema = ProxySettingsSchema.extend({
  hasPassword: z.boolean(),
  /** False if the system has no store for secrets, so that the password is forgotten when the backend stops. */
  passwordPersists: z.boolean(),
  /** The proxy that the mode "system" uses at the moment. */
  system: z.object({
    /** Host and port. Empty if there is no proxy. */
    address: z.string(),
    /** The proxy is chosen by a script, which only a browser can run. */
    isScripted: z.boolean(),
  }),
});
export type ProxyConfig = z.infer<typeof ProxyConfigSchema>;

/**
 * Identifies the proxy that a password belongs to, since it is never sent to another one. A proxy that is switched off
 * remains the same.
 */
export function proxyTarget({ mode, hostname, port }: ProxyTarget): string {
  return mode === "system" ? mode : `${hostname}:${port}`;
}

export const WebFileRequestSchema = z.object({
  address: z.url({ protocol: /^https?$/ }),
  /** The person has allowed this file, or all files of its host from now on. */
  consent: z.enum(["file", "host"]).optional(),
});

export const WebFileSchema = z.discriminatedUnion("state", [
  z.object({ state: z.literal("here"), mediaType: z.string(), contentBase64: z.string() }),
  /** The file can't be loaded: its host isn't public, doesn't answer or doesn't have it. */
  z.object({ state: z.literal("missing") }),
  /**
   * The file wasn't requested, since the person hasn't allowed this host. The address may be one to which another host
   * has redirected.
   */
  z.object({ state: z.literal("unasked"), address: z.string(), host: z.string() }),
]);
export type WebFile = z.infer<typeof WebFileSchema>;
