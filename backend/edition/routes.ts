import manifest from "../../package.json" with { type: "json" };
import { LOCAL_POLICY } from "../../shared/conversation/index.ts";
import { type Handlers, refuse } from "../server/handlers.ts";

export const EDITION_ROUTES = {
  distributionPolicy: ({ settings }) => ({
    ...LOCAL_POLICY,
    distributionId: settings.distributionId ?? LOCAL_POLICY.distributionId,
  }),
  // Without the cloud, no newer version is known than the one that runs.
  version: () => ({ curversion: manifest.version, lastversion: manifest.version, description: "" }),
  reportAnalytics: () => refuse("NOT_AVAILABLE"),
  modelMarket: () => refuse("NOT_AVAILABLE"),
} satisfies Partial<Handlers>;
