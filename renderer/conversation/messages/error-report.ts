/** Words the failure of a turn. */
import { DAILY_QUOTA_EXHAUSTED_MESSAGE, type ErrorFallback } from "../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

/** Texts for failures that the model service tells apart by codes of its own, whatever the HTTP status. */
const MODEL_SERVICE_TEXTS: Readonly<Record<string, () => string>> = {
  81019: t.noTokenPlan,
  81004: t.modelNotActivated,
  81018: t.modelOutsideTokenPlan,
};

/** Matches messages that a free quota is used up, which is renewed every day. A paid plan isn't. */
const FREE_QUOTA_USED_UP = [
  /(今日|当日|每日)免费.{0,12}(额度|配额).{0,8}(用尽|用完|耗尽)/,
  /(daily free|free daily)\b.{0,24}\b(quota|limit|allowance)\b.{0,24}\b(used up|exhausted|exceeded|reached)/i,
];

/** Matches messages of an agents' runtime about a wrongly configured expert or team. */
const FAULTY_SETUP = [
  /\bvalidation errors?\s+for\s+TeamAgentSpec\b.*\bagents\.[\w-]+\.model\.model_client_config\b.*(\bField required\b|\[type=missing,)/is,
  /team member\s+(["']).+?\1\s+specifies\s+model\s+(["']).+?\2,?\s+((but|which)\s+)?(without\s+a|does\s+not\s+have\s+a\s+unique)\s+credential\s+owner/i,
  /template_snapshot contains (an invalid or unowned model reference|sensitive configuration)/i,
];

/** The text that is shown for a failure, in Markdown. */
export function failureText(error: ErrorFallback): string {
  const { rawError = "" } = error;
  const serviceCode = /\b810\d\d\b/.exec(rawError)?.[0] ?? "";
  if (/DARE CLI path is not configured/i.test(rawError)) return t.noAgentProgram();
  if (FREE_QUOTA_USED_UP.some((pattern) => pattern.test(rawError))) return DAILY_QUOTA_EXHAUSTED_MESSAGE;
  if (FAULTY_SETUP.some((pattern) => pattern.test(rawError))) return t.faultyAgent();
  return MODEL_SERVICE_TEXTS[serviceCode]?.() ?? friendlyMessage(error, t.turnFailed());
}

/** Whether the person must first change something on the models page, because trying again won't help. */
export function needsModelSetup({ error_code = "" }: ErrorFallback): boolean {
  const codes = ["NO_MODEL", "MODEL_KEY_REQUIRED", "MODEL_UNAUTHORIZED", "MODEL_NOT_FOUND", "MODEL_QUOTA"];
  const others = ["MODEL_WEB_PAGE", "MODEL_REGION", "MODEL_NOT_ENABLED", "MODEL_WITHOUT_TOOLS"];
  return [...codes, ...others].includes(error_code);
}

/**
 * Whether the cause may be a missing proxy setting. In an office that blocks direct connections, that looks like an
 * unreachable service.
 */
export function needsProxySetup({ error_code = "" }: ErrorFallback): boolean {
  return ["PROXY_UNREACHABLE", "PROXY_UNAUTHORIZED", "MODEL_UNREACHABLE"].includes(error_code);
}

/** Whether the failure is likely to pass by itself, so that the same request may soon succeed. */
export function isTransient({ error_code = "" }: ErrorFallback): boolean {
  const codes = ["MODEL_RATE_LIMITED", "MODEL_UNAVAILABLE", "MODEL_UNREACHABLE", "MODEL_CONNECTION_LOST"];
  return [...codes, "MODEL_LOADING", "MODEL_SILENT", "MODEL_EMPTY"].includes(error_code);
}

/** A report in plain text, for whoever helps the person. */
export function buildErrorReport(fallback: string, error: ErrorFallback): string {
  const [code, serial, raw] = [error.error_code, error.serial, error.rawError].map((text) => text?.trim());
  const technical = [code && `Error Code: ${code}`, serial && `Request ID: ${serial}`, raw].filter(Boolean);
  return [
    "=== Error Report ===",
    "",
    "-- User-Friendly Information --",
    "",
    `Message:${friendlyMessage(error, fallback)}`,
    ...(technical.length > 0 ? ["- Technical Details-", ...technical] : []),
  ].join("\n");
}

function friendlyMessage({ error_msg, error_reason }: ErrorFallback, fallback: string): string {
  return error_msg?.trim() || error_reason?.trim() || fallback;
}
