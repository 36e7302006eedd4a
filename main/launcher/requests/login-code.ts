/** Requests a login code for the page, which the backend gives to the desktop without a password. */
import { LOGIN_CODE_ROUTE } from "../../../shared/conversation/index.ts";
import type { DesktopData } from "../../../shared/desktop/index.ts";
import { callLocalApi } from "./local-api.ts";

export async function requestLoginCode(apiUrl: string | undefined): Promise<DesktopData<"login.requestCode">> {
  const { path, answer } = LOGIN_CODE_ROUTE;
  const { ok, status, body } = await callLocalApi(apiUrl, { path });
  if (!ok) throw new Error(`The local API refused a login code (${status})`);
  return answer.parse(JSON.parse(body));
}
