import { afterEach, expect, test, vi } from "vitest";
import { onSessionRefused } from "../../backend-access/index.ts";
import { oauthDeviceApi } from "./device-login.ts";

afterEach(() => void vi.unstubAllGlobals());

test.each<[number, string, string]>([
  [400, '{"error":"authorization_pending"}', "authorization_pending"],
  [401, '{"error":"invalid_client","error_description":"应用已停用"}', "应用已停用"],
  [502, "<h1>Bad gateway</h1>", "HTTP 502"],
])(
  "the refusal %i %s of a service is shown, and doesn't end the session of the program",
  async (status, body, message) => {
    const fetch = vi.fn(async (_path: string) => new Response(body, { status }));
    vi.stubGlobal("fetch", fetch);
    const refused = vi.fn();
    const stop = onSessionRefused(refused);
    await expect(oauthDeviceApi.poll("a&b=c")).rejects.toThrow(new Error(message));
    stop();
    expect(refused).not.toHaveBeenCalled();
    expect(fetch.mock.calls[0]?.[0]).toBe("/api/oauth/device/token?device_code=a%26b%3Dc");
  },
);
