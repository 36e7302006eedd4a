/** Handles a call: it is admitted, its arguments are checked, and the platform or the method's route answers it. */
import { compact } from "../../shared/index.ts";
import { hasTrait, type MethodWith, type SlidesMethod } from "../contract/index.ts";
import type { SlidesApiAnswer } from "../workspace/index.ts";
import { admit } from "./admission.ts";
import { checkedArguments } from "./arguments.ts";
import type { Call, Routes } from "./call.ts";
import { labelOf, unavailable } from "./errors.ts";
import type { PlatformMethod, PlatformRequest } from "./platform.ts";
import { CLIPBOARD_ROUTES } from "./routes/clipboard.ts";
import { DECK_ROUTES } from "./routes/deck.ts";
import { ELEMENT_ROUTES } from "./routes/elements.ts";
import { GENERATED_PAGE_ROUTES } from "./routes/generated-pages.ts";
import { HISTORY_ROUTES } from "./routes/history.ts";
import { MASTER_ROUTES } from "./routes/masters.ts";
import { PICTURE_ROUTES } from "./routes/pictures.ts";
import { QUERY_ROUTES } from "./routes/queries.ts";
import { TABLE_AND_CHART_ROUTES } from "./routes/tables-and-charts.ts";

type DocumentMethod = Exclude<SlidesMethod, MethodWith<"platform">>;

const ROUTES: Routes<DocumentMethod> = {
  ...QUERY_ROUTES,
  ...ELEMENT_ROUTES,
  ...PICTURE_ROUTES,
  ...TABLE_AND_CHART_ROUTES,
  ...DECK_ROUTES,
  ...GENERATED_PAGE_ROUTES,
  ...CLIPBOARD_ROUTES,
  ...MASTER_ROUTES,
  ...HISTORY_ROUTES,
};

export async function dispatch(call: Call, args: unknown): Promise<unknown> {
  const { method } = call;
  admit(call, args);
  if (method === "save" || hasTrait(method, "platform")) {
    const answer = await askPlatform(call, method, args);
    if (answer?.handled) return answer.value;
  }
  if (!hasTrait(method, "platform")) return route(call, method, args);
  throw unavailable(method, `${labelOf(method)} has not yet been migrated to the native SlidesHost`);
}

function route<Method extends DocumentMethod>(call: Call, method: Method, args: unknown): unknown {
  const answer: Routes<DocumentMethod>[Method] = ROUTES[method];
  return answer(call, ...checkedArguments(method, args));
}

function askPlatform(call: Call, method: PlatformMethod, args: unknown): Promise<SlidesApiAnswer> | undefined {
  const { platform, accessToken, context } = call;
  // The check ensures that the arguments belong to the method, which the compiler can't see.
  const request = compact({ accessToken, method, args: checkedArguments(method, args), context }) as PlatformRequest;
  return platform?.invoke(request);
}
