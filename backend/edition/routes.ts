import manifest from "../../package.json" with { type: "json" };
import { LOCAL_POLICY } from "../../shared/conversation/index.ts";
import { type Handlers, refuse } from "../server/handlers.ts";
import { readEditionNews } from "./edition-news.ts";

export const EDITION_ROUTES = {
  distributionPolicy: ({ settings }) => ({
    ...LOCAL_POLICY,
    distributionId: settings.distributionId ?? LOCAL_POLICY.distributionId,
    ...readEditionNews(settings),
  }),
  // Without the cloud, no newer version is known than the one that runs.
  version: () => ({ curversion: manifest.version, lastversion: manifest.version, description: "" }),
  startDownload: () => refuse("NOT_AVAILABLE"),
  downloadStatus: () => refuse("NOT_AVAILABLE"),
  cancelDownload: () => refuse("NOT_AVAILABLE"),
  clearDownload: () => refuse("NOT_AVAILABLE"),
  requestInstall: () => refuse("NOT_AVAILABLE"),
  reportAnalytics: () => refuse("NOT_AVAILABLE"),
  createShare: () => refuse("NOT_AVAILABLE"),
  listShares: () => refuse("NOT_AVAILABLE"),
  revokeShare: () => refuse("NOT_AVAILABLE"),
  shareStatus: () => refuse("NOT_AVAILABLE"),
  shareMiniProgramCode: () => refuse("NOT_AVAILABLE"),
  modelMarket: () => refuse("NOT_AVAILABLE"),
  expertMarket: () => refuse("NOT_AVAILABLE"),
} satisfies Partial<Handlers>;
