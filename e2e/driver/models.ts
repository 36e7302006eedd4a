/** What the program needs for using a model: a store for keys, and the model itself. */
import { randomUUID } from "node:crypto";
import { chmodSync } from "node:fs";
import { delimiter } from "node:path";
import { openStringCipher } from "@quorvel/desktop/secrets";
import { SCRIPTED_HOSTS, ScriptedModel } from "../../ai-core/testing/index.ts";
import type { StoredModel } from "../../backend/models/index.ts";
import { KeyVault, Store } from "../../backend/store/index.ts";
import type { Home } from "./program.ts";

/** The tools for storing keys on Linux and macOS. On macOS, a separate home folder has no keychain. */
const KEY_TOOLS = {
  "secret-tool": 'store) cat > "$key";; lookup) cat "$key" || exit 1;;',
  security: `-i) sed 's/.* //' > "$key";; find-generic-password) cat "$key" || exit 44;;`,
};

/**
 * The environment for a simulated key store, which exists as long as the home folder. Windows always has a real one.
 */
export function scriptedKeyStore(home: Home): NodeJS.ProcessEnv {
  for (const [name, cases] of Object.entries(KEY_TOOLS))
    chmodSync(home.write(`bin/${name}`, `#!/bin/sh\nkey="$0.key"\ncase $1 in ${cases} esac\n`), 0o755);
  return { PATH: home.path("bin") + delimiter + process.env.PATH };
}

/**
 * Starts a model. A program that is started with `env` has a key store, and reaches the model under the addresses of
 * all providers and under `SCRIPTED_HOST`. The caller has to close the model.
 */
export async function startScriptedModel(home: Home): Promise<{ model: ScriptedModel; env: NodeJS.ProcessEnv }> {
  const model = await ScriptedModel.start({ tls: true });
  const env = {
    ...scriptedKeyStore(home),
    NODE_OPTIONS: `--import=${new URL("reroute.mjs", import.meta.url)}`,
    NODE_EXTRA_CA_CERTS: home.write("scripted-model.pem", model.certificate),
    SCRIPTED_MODEL: JSON.stringify({ port: model.port, hosts: SCRIPTED_HOSTS }),
  };
  return { model, env };
}

/**
 * Stores a model in a home folder before the program is started there with `env`. The program then finds it as if the
 * person had added it earlier.
 */
export async function storeModelIn(home: Home, baseUrl: string, apiKey: string, env: NodeJS.ProcessEnv): Promise<void> {
  const accountRef = randomUUID();
  const model: StoredModel = {
    id: randomUUID(),
    icon: "",
    labels: [],
    name: "small",
    protocol: "openai",
    providerName: "",
    serviceType: "custom",
    accountRef,
    baseUrl,
    apiKeySuffix: apiKey.slice(-4),
    hasKey: true,
  };
  const folder = home.path(".quorvel/backend");
  const store = await Store.open(folder);
  const keys = await new KeyVault(store, () => openCipher(folder, env)).unlock();
  keys.keep(accountRef, apiKey);
  store.save("models", model);
  await store.close();
}

/** Opens the key store of `env`. Its tools are looked up in the path of this process. */
async function openCipher(folder: string, env: NodeJS.ProcessEnv) {
  const { PATH } = process.env;
  process.env.PATH = env.PATH;
  try {
    return await openStringCipher("Quorvel backend", folder);
  } finally {
    process.env.PATH = PATH;
  }
}
