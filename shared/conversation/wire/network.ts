/** How requests leave the machine. */
import { z } from "zod";

export const PROXY_MODES = ["none", "system", "custom"] as const;

/** Neither a whole address nor anything that would end a line of the hint file. IPv6 stands in brackets. */
export const PROXY_HOST = /^([\p{L}\p{N}._-]+|\[[\da-f:.]+\])$/iu;

export function isPort(text: string): boolean {
  return /^\d{1,5}$/.test(text) && Number(text) >= 1 && Number(text) <= 65_535;
}

const ProxyTargetSchema = z.object({
  mode: z.enum(PROXY_MODES),
  /** These two only matter in the mode "custom". */
  hostname: z.string().trim().max(255),
  port: z.string().trim().max(5),
});
type ProxyTarget = z.infer<typeof ProxyTargetSchema>;

const ProxySettingsSchema = ProxyTargetSchema.extend({
  /** Hosts that are reached directly, separated by commas: `example.com`, `*.example.com`, `10.0.0.0/8`. */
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
/** As they are stored. */
export type ProxySettings = z.infer<typeof ProxySettingsSchema>;

/** Without a password, the one that was stored for this proxy goes on. */
export const ProxyChangeSchema = ProxySettingsSchema.extend({ password: z.string().max(1024).optional() }).refine(
  ({ mode, hostname, port }) => mode !== "custom" || (PROXY_HOST.test(hostname) && isPort(port)),
);

export const ProxyConfigSchema = ProxySettingsSchema.extend({
  hasPassword: z.boolean(),
  /** Where the system keeps no keys, the password is forgotten when the backend stops. */
  passwordPersists: z.boolean(),
  /** What the mode "system" comes to just now. */
  system: z.object({
    /** Host and port; empty without a proxy. */
    address: z.string(),
    /** Set by a script, which only a browser can follow. */
    isScripted: z.boolean(),
  }),
});
export type ProxyConfig = z.infer<typeof ProxyConfigSchema>;

/** What a password is for: it is never sent to another proxy. One that is switched off is still the same. */
export function proxyTarget({ mode, hostname, port }: ProxyTarget): string {
  return mode === "system" ? mode : `${hostname}:${port}`;
}

export const WebFileRequestSchema = z.object({
  address: z.url({ protocol: /^https?$/ }),
  /** The person has asked for this file, or for whatever lies on its host, now and later. */
  consent: z.enum(["file", "host"]).optional(),
});

export const WebFileSchema = z.discriminatedUnion("state", [
  z.object({ state: z.literal("here"), mediaType: z.string(), contentBase64: z.string() }),
  /** It can't be had: the host is not public, doesn't answer, or has no such file. */
  z.object({ state: z.literal("missing") }),
  /** Nobody was asked for it: the person has not allowed this host. The address may be one that a host has sent us to. */
  z.object({ state: z.literal("unasked"), address: z.string(), host: z.string() }),
]);
export type WebFile = z.infer<typeof WebFileSchema>;
