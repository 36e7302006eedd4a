/**
 * The person's login at a server, in the form that the protocol's client requires. It is stored with the providers'
 * keys.
 */
import { randomBytes } from "node:crypto";
import type { OAuthClientProvider } from "@modelcontextprotocol/sdk/client/auth.js";
import type {
  OAuthClientInformationMixed,
  OAuthClientMetadata,
  OAuthTokens,
} from "@modelcontextprotocol/sdk/shared/auth.js";
import type { UnlockedKeys } from "../store/index.ts";

interface StoredLogin {
  /** Our registration as a client of the server. */
  readonly client?: OAuthClientInformationMixed;
  readonly tokens?: OAuthTokens;
}

export function loginRef(connectorId: string): string {
  return `connector-login ${connectorId}`;
}

export class ServerLogin implements OAuthClientProvider {
  /** The page where the person logs in, once it is known. */
  pageUrl: URL | undefined;
  readonly expectedState = randomBytes(16).toString("hex");
  readonly redirectUrl: string;
  readonly #keys: UnlockedKeys;
  readonly #ref: string;
  #login: StoredLogin;
  #codeVerifier = "";

  private constructor(keys: UnlockedKeys, connectorId: string, redirectUrl: string, login: StoredLogin) {
    this.#keys = keys;
    this.#ref = loginRef(connectorId);
    this.redirectUrl = redirectUrl;
    this.#login = login;
  }

  /** The stored login, if there is one. It is renewed automatically, and ends when the server says so. */
  static stored(keys: UnlockedKeys, connectorId: string): ServerLogin | undefined {
    const stored = keys.read(loginRef(connectorId));
    return stored ? new ServerLogin(keys, connectorId, "http://127.0.0.1/", JSON.parse(stored)) : undefined;
  }

  /** Begins a login. The browser returns to `redirectUrl`, with which we are registered at the server again. */
  static begun(keys: UnlockedKeys, connectorId: string, redirectUrl: string): ServerLogin {
    return new ServerLogin(keys, connectorId, redirectUrl, {});
  }

  get clientMetadata(): OAuthClientMetadata {
    return {
      client_name: "Lumaro",
      redirect_uris: [this.redirectUrl],
      grant_types: ["authorization_code", "refresh_token"],
      response_types: ["code"],
      token_endpoint_auth_method: "none",
    };
  }

  state(): string {
    return this.expectedState;
  }

  clientInformation(): OAuthClientInformationMixed | undefined {
    return this.#login.client;
  }

  saveClientInformation(client: OAuthClientInformationMixed): void {
    this.#change({ ...this.#login, client });
  }

  tokens(): OAuthTokens | undefined {
    return this.#login.tokens;
  }

  saveTokens(tokens: OAuthTokens): void {
    this.#change({ ...this.#login, tokens });
  }

  redirectToAuthorization(url: URL): void {
    this.pageUrl = url;
  }

  saveCodeVerifier(codeVerifier: string): void {
    this.#codeVerifier = codeVerifier;
  }

  codeVerifier(): string {
    return this.#codeVerifier;
  }

  invalidateCredentials(scope: "all" | "client" | "tokens" | "verifier" | "discovery"): void {
    const { client, tokens } = this.#login;
    if (scope === "all") this.#change({});
    else if (scope === "client") this.#change(tokens ? { tokens } : {});
    else if (scope === "tokens") this.#change(client ? { client } : {});
  }

  /** Changes the login. An unfinished one doesn't replace an earlier login. */
  #change(login: StoredLogin): void {
    this.#login = login;
    if (login.tokens) this.#keys.keep(this.#ref, JSON.stringify(login));
  }
}
