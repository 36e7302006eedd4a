import { type RequestOptions, request } from "node:http";
import { json } from "node:stream/consumers";

/**
 * The answer's body, whatever its status. Nothing when the service is away, slow or speaks no JSON.
 * Only an address that isn't plain HTTP is an error.
 */
export function requestJson(url: URL, options: RequestOptions, body?: string): Promise<unknown> {
  return new Promise((resolve) => {
    const giveUp = () => resolve(undefined);
    const sent = request(url, options, (response) => json(response).then(resolve, giveUp));
    sent.on("timeout", () => sent.destroy()).on("error", giveUp);
    sent.end(body);
  });
}
