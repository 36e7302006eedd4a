import { join } from "node:path";
import { expect, test } from "vitest";
import {
  configureLumaroUserDataRoot,
  launcherProxy,
  parseActivationUri,
  readBundledDistributionPayload,
} from "./index.ts";
import { folderWith } from "./testing/folder-with.ts";

test.each([
  ["lumaro://launch?threadId=t", { kind: "launch" }],
  ["quorvel://launch", { kind: "none" }],
  ["quorvel://launch?threadId=t", { kind: "thread", threadId: "t" }],
  ["LUMARO://open?quickAction=a+b", { kind: "open", quickAction: "a b" }],
  ["lumaro://open?threadId=t", { kind: "none" }],
  [
    "quorvel://oauth/callback?code=a%2Bb+c&state=s%26x=1",
    { kind: "oauth", oauthQuery: "code=a%2Bb%20c&state=s%26x%3D1" },
  ],
  ["quorvel://oauth/callback?code=c&threadId=t", { kind: "none" }],
  ["quorvel://oauth/callback/?code=c&state=s", { kind: "none" }],
  ["lumaro://connector/callback?code=c&state=s&error=no", { kind: "connector", connectorQuery: "error=no" }],
  ["https://notification?threadId=t", { kind: "none" }],
  ["no address", { kind: "none" }],
])("the address %s", (uri, activation) => {
  expect(parseActivationUri(uri)).toEqual(activation);
});

test.each([
  [undefined, undefined],
  ["enabled=yes\nhostname=h\nport=1", "direct"],
  ["enabled=true\nhostname=h\nport=", "direct"],
  [
    "=true\r\nenabled = TRUE\r\nhostname=old\r\nhostname=proxy\r\nport=3128\r\nbypass=localhost, .corp ,,a=b,.corp\r\n",
    { server: "http://proxy:3128", bypass: ["localhost", "*.corp", "a=b", "127.0.0.1"] },
  ],
])("the proxy hint %j", (hint, proxy) => {
  const folder = hint ? folderWith({ "proxy-config-nodejs/Config/launcher-proxy-hint.conf": hint }) : folderWith();
  expect(launcherProxy(folder)).toEqual({ proxy });
});

test.each([
  { packaged: "orlet", profile: "vespin", root: ".lumaro", id: "orlet" },
  { packaged: "default", profile: "vespin", root: ".lumaro", id: "vespin" },
  { packaged: "default", profile: "other", root: ".quorvel", id: undefined },
  { packaged: null, profile: "default", root: ".quorvel", id: undefined },
  { packaged: null, profile: "other", root: ".quorvel", id: "inherited" },
])("the package $packaged with the profile $profile exports $root and $id", ({ packaged, profile, root, id }) => {
  const home = folderWith({ ".lumaro/distribution.json": JSON.stringify({ distributionId: profile }) });
  const env: NodeJS.ProcessEnv = { HOME: home, QUORVEL_DISTRIBUTION_ID: "inherited" };
  configureLumaroUserDataRoot(env, packaged);
  const path = join(home, root);
  expect(env).toEqual({ HOME: home, LUMARO_USER_DATA_ROOT: path, QUORVEL_DATA_DIR: path, QUORVEL_DISTRIBUTION_ID: id });
});

test("a package's definitions are passed on unchanged, and one with a wrong name is refused", () => {
  const text = '{ "distributionId": "orlet" }\n';
  const payloadOf = (files: Record<string, string>) =>
    readBundledDistributionPayload({ packaged: true, buildFolder: folderWith(files) }) ?? "";
  expect(JSON.parse(payloadOf({ "distributions/orlet.json": text, "distributions/Vespin.json": "?" }))).toEqual({
    schemaVersion: 1,
    definitions: { orlet: text },
  });
  expect(() => payloadOf({ "distributions/vespin.json": text })).toThrow("vespin.json does not match distributionId");
  expect(() => payloadOf({})).toThrow("are missing from");
});
