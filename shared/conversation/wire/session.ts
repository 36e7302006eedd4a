import { z } from "zod";

export const SESSION_COOKIE = "qv_sid";
export const SESSION_HEADER = "X-Quorvel-Session";
export const DESKTOP_CAPABILITY_HEADER = "X-Quorvel-Desktop-Capability";

export const LoginStateSchema = z.object({
  islogin: z.boolean(),
  isskip: z.boolean().optional(),
  canCreateModel: z.boolean().optional(),
  userId: z.string().optional(),
  userName: z.string().optional(),
});
export type LoginState = z.infer<typeof LoginStateSchema>;

/** Good once, and not for long. */
export const LoginCodeSchema = z.object({ code: z.string(), state: z.string() });
export type LoginCode = z.infer<typeof LoginCodeSchema>;

export const LoginCallbackSchema = LoginCodeSchema.extend({ error: z.string() }).partial();
export type LoginCallback = z.infer<typeof LoginCallbackSchema>;

export const LoginAnswerSchema = z.object({
  success: z.boolean(),
  userId: z.string().optional(),
  userName: z.string().optional(),
  /** The session's token. The cookie holds it too, and is enough by itself. */
  sessionId: z.string().optional(),
  redirectTo: z.string().optional(),
  message: z.string().optional(),
  error: z.string().optional(),
});
export type LoginAnswer = z.infer<typeof LoginAnswerSchema>;

/** What needs the maker's cloud. While one is off, its routes answer 501 with the code NOT_AVAILABLE. */
export const CLOUD_FEATURES = [
  "cloudAccount",
  "cloudDocuments",
  "cloudMemory",
  "onlineShares",
  "modelMarket",
  "expertMarket",
  "speech",
  "messagingChannels",
  "updates",
  "analytics",
] as const;
export type CloudFeature = (typeof CLOUD_FEATURES)[number];

const WebPageSchema = z.url({ protocol: /^https$/ });

/** What an edition's own definition adds to the policy. */
export const EditionNewsSchema = z.object({
  /** Named at the login. One without an address is only named. */
  agreements: z.array(z.object({ title: z.string().min(1), url: WebPageSchema.optional() })).optional(),
  /** An event that the home screen announces, in versions from the first of these and below the second. */
  promotion: z.object({ url: WebPageSchema, fromVersion: z.string(), belowVersion: z.string() }).optional(),
});
export type EditionNews = z.infer<typeof EditionNewsSchema>;

export const DistributionPolicySchema = EditionNewsSchema.extend({
  distributionId: z.string(),
  features: z.record(z.enum(CLOUD_FEATURES), z.boolean()),
});
export type DistributionPolicy = z.infer<typeof DistributionPolicySchema>;

/** Everything that works on this machine alone. */
export const LOCAL_POLICY: DistributionPolicy = {
  distributionId: "quorvel",
  features: {
    cloudAccount: false,
    cloudDocuments: false,
    cloudMemory: false,
    onlineShares: false,
    modelMarket: false,
    expertMarket: false,
    speech: false,
    messagingChannels: false,
    updates: false,
    analytics: false,
  },
};
