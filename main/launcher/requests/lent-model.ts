/** Lends the conversations' model to the panel of the slides editor, for as long as the panel has none of its own. */
import { ROUTES, routeBody, routePath } from "../../../shared/conversation/index.ts";
import type { ModelLender } from "../../slides/host/index.ts";
import type { Launcher } from "../state.ts";
import { callLocalApi, streamLocalApi } from "./local-api.ts";

export function modelLender(launcher: Pick<Launcher, "urls">): ModelLender {
  const apiUrl = () => launcher.urls?.apiUrl;
  return {
    async model() {
      const { path, method, answer } = ROUTES.lentModel;
      const { ok, body } = await callLocalApi(apiUrl(), { path, method });
      return ok ? answer.parse(JSON.parse(body)).model : undefined;
    },
    ask({ id, baseUrl }, address, { body, signal }) {
      const request = { path: address.slice(baseUrl.length), request: new File([body], "request.json") };
      const form = routeBody("askLentModel", request).body;
      return streamLocalApi(apiUrl(), { path: routePath("askLentModel", { params: { id } }), form, signal });
    },
  };
}
