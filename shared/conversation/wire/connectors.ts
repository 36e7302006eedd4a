/**
 * MCP servers that the person adds, whose tools agents may call. Secrets are sent to the backend, but never returned.
 */
import { z } from "zod";

/** "http" is a server at an address, over streamable HTTP or else server-sent events. */
export const CONNECTOR_TRANSPORTS = ["stdio", "http"] as const;
export type ConnectorTransport = (typeof CONNECTOR_TRANSPORTS)[number];

/** An environment variable or a header. */
const ConfigItemSchema = z.object({
  key: z.string(),
  /** The value of a sensitive item is never returned. If it is left out of a change, the stored one remains. */
  value: z.string().optional(),
  sensitive: z.boolean(),
});
export type ConfigItem = z.infer<typeof ConfigItemSchema>;

const CONNECTOR_STATUSES = ["connected", "connecting", "disconnected", "connection_failed"] as const;

/** "temporary": the system has no store for secrets, so they last until the backend stops. "missing": they are lost. */
const CREDENTIAL_STATES = ["none", "kept", "temporary", "missing", "authorization_required"] as const;
export type CredentialState = (typeof CREDENTIAL_STATES)[number];

/** How the person authenticates with a service of the catalogue. "norvane_session" is the login of their account. */
const AUTH_KINDS = ["none", "credentials", "oauth", "qr", "norvane_session"] as const;
export type ConnectorAuthKind = (typeof AUTH_KINDS)[number];

/** A skill that is installed and removed together with its connector. */
const ConnectorSkillSchema = z.object({
  id: z.string(),
  description: z.string().optional(),
  enabled: z.boolean().optional(),
});
export type ConnectorSkill = z.infer<typeof ConnectorSkillSchema>;

export const McpConnectorSchema = z.object({
  id: z.string(),
  /**
   * "custom" connectors were made by the person, "builtin" ones taken from the catalogue, and "system" ones are always
   * there.
   */
  type: z.enum(["custom", "builtin", "system"]),
  /** Only built-in connectors have these two. */
  catalogKey: z.string().optional(),
  authKind: z.enum(AUTH_KINDS).optional(),
  skills: z.array(ConnectorSkillSchema).optional(),
  name: z.string(),
  description: z.string().nullable(),
  transport: z.enum(CONNECTOR_TRANSPORTS),
  /** A path below `/api/`. Empty for the default icon. */
  iconUrl: z.string(),
  customIcon: z.boolean(),
  timeoutMs: z.number(),
  command: z.string().nullable(),
  args: z.array(z.string()),
  env: z.array(ConfigItemSchema),
  url: z.string().nullable(),
  headers: z.array(ConfigItemSchema),
  status: z.enum(CONNECTOR_STATUSES),
  /** A message for people. */
  statusMessage: z.string().nullable(),
  /** 0 if the connector was never checked. */
  lastCheckedAt: z.number(),
  toolCount: z.number(),
  createdAt: z.number(),
  updatedAt: z.number(),
  /** Whether agents may use the connector while it is connected. */
  enabled: z.boolean(),
  credentialState: z.enum(CREDENTIAL_STATES),
});
export type McpConnector = z.infer<typeof McpConnectorSchema>;

/** The limits of the fields are checked by the backend, which explains what is wrong in a sentence. */
export const McpConnectorInputSchema = z.object({
  name: z.string(),
  description: z.string().nullable().default(null),
  transport: z.enum(CONNECTOR_TRANSPORTS),
  timeoutMs: z.number().default(60_000),
  command: z.string().optional(),
  args: z.array(z.string()).optional(),
  env: z.array(ConfigItemSchema).optional(),
  url: z.string().optional(),
  headers: z.array(ConfigItemSchema).optional(),
  icon: z.file().optional(),
});
export type McpConnectorInput = z.input<typeof McpConnectorInputSchema>;

export const McpConnectorPatchSchema = McpConnectorInputSchema.extend({
  description: z.string().nullable(),
  timeoutMs: z.number(),
  enabled: z.boolean(),
}).partial();
export type McpConnectorPatch = z.infer<typeof McpConnectorPatchSchema>;

const CredentialFieldSchema = z.object({
  name: z.string(),
  /**
   * "text_input" is for secrets and "text_input_plain" for other values. Forms leave out types that they don't know.
   */
  componentType: z.string(),
  label: z.string(),
  required: z.boolean(),
  /** A short text with Markdown links and `<br>`. */
  hint: z.string().optional(),
  placeholder: z.string().optional(),
  description: z.string().optional(),
});
export type CredentialField = z.infer<typeof CredentialFieldSchema>;

/** A service that can be connected without technical knowledge. */
export const CatalogueEntrySchema = McpConnectorSchema.pick({ name: true, transport: true, iconUrl: true }).extend({
  catalogKey: z.string(),
  description: z.string(),
  authKind: z.enum(AUTH_KINDS),
  fields: z.array(CredentialFieldSchema),
  /** The id of the installed connector, if the person has one. */
  installedConnectorId: z.string().optional(),
});
export type CatalogueEntry = z.infer<typeof CatalogueEntrySchema>;

/** A code that can be scanned, or opened in a browser. */
export const ConnectorCodeSchema = z.object({
  verificationUrl: z.string().catch(""),
  qrPayload: z.string().catch(""),
  intervalMs: z.number().positive().optional().catch(undefined),
  expireMs: z.number().positive().optional().catch(undefined),
  /** What the person has to agree to: first the app itself, then its permissions. */
  phase: z.enum(["app", "auth"]).catch("auth"),
});

export const ConnectorToolSchema = z.object({
  name: z.string(),
  /** The tool's name for people, if the server gives one. */
  title: z.string().optional(),
  description: z.string(),
  inputSchema: z.record(z.string(), z.json()),
  /** Whether the tool changes nothing, according to the server. */
  readOnly: z.boolean(),
});
export type ConnectorTool = z.infer<typeof ConnectorToolSchema>;
