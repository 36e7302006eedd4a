/** A web server on the loopback address, with plain HTTP or with a certificate. */
import { generateKeyPairSync, sign } from "node:crypto";
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import { createServer as createSecureServer } from "node:https";
import type { AddressInfo } from "node:net";

interface WebServer {
  readonly origin: string;
  close(): void;
}

export async function startWebServer(
  listener: RequestListener,
  how: "http" | "https" | { readonly cert: string; readonly key: string } = "http",
): Promise<WebServer> {
  const scheme = how === "http" ? "http" : "https";
  const server =
    how === "http" ? createServer(listener) : createSecureServer(how === "https" ? selfSigned() : how, listener);
  await once(server.listen(0, "127.0.0.1"), "listening");
  return {
    origin: `${scheme}://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => server.close().closeAllConnections(),
  };
}

function selfSigned() {
  const der = (tag: number, ...parts: Uint8Array[]) => {
    const body = Buffer.concat(parts);
    const { length } = body;
    const lengthBytes = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255];
    return Buffer.concat([Uint8Array.of(tag, ...lengthBytes), body]);
  };
  const sequence = (...parts: Uint8Array[]) => der(0x30, ...parts);
  const identifier = (hex: string) => der(6, Buffer.from(hex, "hex"));
  const { privateKey, publicKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const ecdsaWithSha256 = sequence(identifier("2a8648ce3d040302"));
  const name = sequence(der(0x31, sequence(identifier("550403"), der(12, Buffer.from("test")))));
  const validity = sequence(der(23, Buffer.from("200101000000Z")), der(23, Buffer.from("491231000000Z")));
  const [version, serial] = [der(0xa0, der(2, Uint8Array.of(2))), der(2, Uint8Array.of(1))];
  const key = publicKey.export({ type: "spki", format: "der" });
  const signed = sequence(version, serial, ecdsaWithSha256, name, validity, name, key);
  const certificate = sequence(signed, ecdsaWithSha256, der(3, Uint8Array.of(0), sign("sha256", signed, privateKey)));
  return {
    key: privateKey.export({ type: "pkcs8", format: "pem" }),
    cert: `-----BEGIN CERTIFICATE-----\n${certificate.toString("base64")}\n-----END CERTIFICATE-----`,
  };
}
