/** Logins with a code that the person enters on another page or device, by OAuth's device flow. */
import { z } from "zod";
import { apiFetch } from "../../backend-access/index.ts";

const text = z.string().trim().min(1).optional().catch(undefined);
const FailureSchema = z.object({ error: text, error_description: text }).catch({});

async function ask(path: string, body?: Readonly<Record<string, string>>): Promise<unknown> {
  const sent = body && {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(body),
  };
  // The service may answer 401, too. That isn't about the person's session in this program.
  const response = await apiFetch(path, { ...sent, suppressAuthRedirect: true });
  if (response.ok) return response.json();
  const { error, error_description } = FailureSchema.parse(await response.json().catch(() => undefined));
  throw new Error(error_description ?? error ?? `HTTP ${response.status}`);
}

export const oauthDeviceApi = {
  authorize: (providerId: string) => ask("/api/oauth/device/authorize", { provider_id: providerId }),
  poll: (deviceCode: string) => ask(`/api/oauth/device/token?${new URLSearchParams({ device_code: deviceCode })}`),
  refresh: (refreshToken: string) => ask("/api/oauth/token/refresh", { refresh_token: refreshToken }),
  /** Opens a page in the system's browser. */
  launchBrowser: (url: string) => ask("/api/oauth/device/launch", { url }),
};
