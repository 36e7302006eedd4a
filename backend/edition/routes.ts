import manifest from "../../package.json" with { type: "json" };
import { LOCAL_POLICY } from "../../shared/conversation/index.ts";
import type { Handlers } from "../base/index.ts";
import { findVoiceProgram } from "../speech/index.ts";
import { readEditionNews } from "./edition-news.ts";

export const EDITION_ROUTES = {
  distributionPolicy: async ({ settings }) => ({
    ...LOCAL_POLICY,
    features: (await findVoiceProgram()) ? ["speech"] : [],
    distributionId: settings.distributionId ?? LOCAL_POLICY.distributionId,
    ...readEditionNews(settings),
  }),
  // Without the cloud, the running version is the latest known one.
  version: () => ({ curversion: manifest.version, lastversion: manifest.version, description: "" }),
} satisfies Partial<Handlers>;
