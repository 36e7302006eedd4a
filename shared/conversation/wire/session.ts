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
  /** The login page, for editions whose accounts are kept elsewhere. */
  loginUrl: z.string().optional(),
  provider: z.object({ redirectUrl: z.string().optional() }).optional(),
});

/** A login code can be used once, within a short time. */
const LoginCodeSchema = z.object({ code: z.string(), state: z.string() });
export type LoginCode = z.infer<typeof LoginCodeSchema>;

/**
 * This route isn't defined with the others, so that the desktop doesn't have to load all of them while the page waits
 * for its login.
 */
export const LOGIN_CODE_ROUTE = {
  method: "POST",
  path: "/api/login/code",
  access: "desktop",
  answer: LoginCodeSchema,
} as const;

export const LoginCallbackSchema = LoginCodeSchema.extend({ error: z.string() }).partial();
export type LoginCallback = z.infer<typeof LoginCallbackSchema>;

export const LoginAnswerSchema = z.object({
  success: z.boolean(),
  userId: z.string().optional(),
  userName: z.string().optional(),
  /** The token of the session. The cookie holds it as well, and is sufficient by itself. */
  sessionId: z.string().optional(),
  redirectTo: z.string().optional(),
  message: z.string().optional(),
  error: z.string().optional(),
});
export type LoginAnswer = z.infer<typeof LoginAnswerSchema>;

/** Features that need the maker's cloud. The routes of missing ones return 501 with the code NOT_AVAILABLE. */
const CloudFeatureSchema = z.enum([
  "cloudAccount",
  "cloudDocuments",
  "cloudMemory",
  "onlineShares",
  "modelMarket",
  "expertMarket",
  /** Skills and experts that an organisation shares with its members. */
  "teamResources",
  /** This feature is also available if the system has a voice of its own. */
  "speech",
  "musicCreation",
  /** Tools for agents that read the text in pictures. */
  "textRecognition",
  "messagingChannels",
  "updates",
  "wishWall",
  "problemFeedback",
  "analytics",
  "skillEvolution",
]);
export type CloudFeature = z.infer<typeof CloudFeatureSchema>;

const WebPageSchema = z.url({ protocol: /^https$/ });

/** What an edition's definition adds to the policy. */
export const EditionNewsSchema = z.object({
  /** Agreements that are named at the login. Those without an address have no link. */
  agreements: z.array(z.object({ title: z.string().min(1), url: WebPageSchema.optional() })).optional(),
  /** An event that the home screen announces, in versions from `fromVersion` up to but without `belowVersion`. */
  promotion: z.object({ url: WebPageSchema, fromVersion: z.string(), belowVersion: z.string() }).optional(),
});
export type EditionNews = z.infer<typeof EditionNewsSchema>;

export const DistributionPolicySchema = EditionNewsSchema.extend({
  distributionId: z.string(),
  features: z.array(CloudFeatureSchema),
  /** The site of the cloud documents. Links to it and its subdomains are treated as such documents. */
  documentsUrl: WebPageSchema.optional(),
});
export type DistributionPolicy = z.infer<typeof DistributionPolicySchema>;

/** The features that work without the cloud. */
export const LOCAL_POLICY: DistributionPolicy = {
  distributionId: "quorvel",
  features: [],
};
