import { type RequestOptions, request } from "node:http";
import { json } from "node:stream/consumers";

/**
 * Sends a request and returns the response's JSON, whatever the status. Undefined if the service can't be reached, is
 * too slow or returns no JSON. Only throws if the address isn't plain HTTP.
 */
export function requestJson(url: URL, options: RequestOptions, body?: string): Promise<unknown> {
  return new Promise((resolve) => {
    const giveUp = () => resolve(undefined);
    const sent = request(url, options, (response) => json(response).then(resolve, giveUp));
    sent.on("timeout", () => sent.destroy()).on("error", giveUp);
    sent.end(body);
  });
}
