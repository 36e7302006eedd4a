/**
 * Creates a self-signed certificate in DER. Libraries for this take longer to load and run than the database to open,
 * which would delay the first start of the program.
 */
import { generateKeyPairSync, randomBytes, sign } from "node:crypto";

export interface Subject {
  readonly name: string;
  readonly hosts: readonly string[];
  /** The IPv4 addresses. */
  readonly addresses: readonly string[];
  readonly validFrom: Date;
  readonly validTo: Date;
}

type Bytes = Uint8Array;

function field(tag: number, ...contents: readonly Bytes[]): Bytes {
  const content = Buffer.concat(contents);
  const { length } = content;
  const size = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.from([tag, ...size]), content]);
}

const sequence = (...fields: readonly Bytes[]) => field(0x30, ...fields);
const set = (...fields: readonly Bytes[]) => field(0x31, ...fields);
const octets = (...fields: readonly Bytes[]) => field(0x04, ...fields);
/** A bit string that consists of whole bytes. */
const bits = (content: Bytes) => field(0x03, Buffer.from([0]), content);
const integer = (content: Bytes) => field(0x02, content);
const objectId = (hex: string) => field(0x06, Buffer.from(hex, "hex"));

/** A time with a two-digit year, as the format requires until 2049. */
function time(date: Date): Bytes {
  const digits = date.toISOString().replace(/\.\d+|\D/g, "");
  return date.getUTCFullYear() < 2050
    ? field(0x17, Buffer.from(`${digits.slice(2)}Z`))
    : field(0x18, Buffer.from(`${digits}Z`));
}

const COMMON_NAME = objectId("550403");
const ECDSA_WITH_SHA256 = sequence(objectId("2a8648ce3d040302"));
const BASIC_CONSTRAINTS = objectId("551d13");
const EXTENDED_KEY_USAGE = objectId("551d25");
const SERVER_AUTHENTICATION = objectId("2b06010505070301");
const ALTERNATIVE_NAMES = objectId("551d11");

/** Creates a certificate and its key in PEM. */
export function makeSelfSigned({ name, hosts, addresses, validFrom, validTo }: Subject): { cert: string; key: string } {
  const { publicKey, privateKey } = generateKeyPairSync("ec", { namedCurve: "prime256v1" });
  const itself = sequence(set(sequence(COMMON_NAME, field(0x0c, Buffer.from(name)))));
  const alternatives = sequence(
    ...addresses.map((address) => field(0x87, Buffer.from(address.split(".").map(Number)))),
    ...hosts.map((host) => field(0x82, Buffer.from(host))),
  );
  const claims = sequence(
    field(0xa0, integer(Buffer.from([2]))),
    // The first byte is between 1 and 127, so that the number is positive and keeps its length.
    integer(Buffer.concat([Buffer.from([1]), randomBytes(15)])),
    ECDSA_WITH_SHA256,
    itself,
    sequence(time(validFrom), time(validTo)),
    itself,
    publicKey.export({ type: "spki", format: "der" }),
    field(
      0xa3,
      sequence(
        // The certificate can't sign others.
        sequence(BASIC_CONSTRAINTS, octets(sequence())),
        sequence(EXTENDED_KEY_USAGE, octets(sequence(SERVER_AUTHENTICATION))),
        sequence(ALTERNATIVE_NAMES, octets(alternatives)),
      ),
    ),
  );
  const certificate = sequence(claims, ECDSA_WITH_SHA256, bits(sign("sha256", claims, privateKey)));
  const lines =
    Buffer.from(certificate)
      .toString("base64")
      .match(/.{1,64}/g) ?? [];
  return {
    cert: ["-----BEGIN CERTIFICATE-----", ...lines, "-----END CERTIFICATE-----", ""].join("\n"),
    key: privateKey.export({ type: "pkcs8", format: "pem" }).toString(),
  };
}
