/**
 * Pictures and recordings from the web in a text. The author of the text could have put private data into their
 * addresses. So they are only loaded when the person wants one of them or has allowed its host.
 */
import { useCallback, useEffect, useSyncExternalStore } from "react";
import type { WebFile } from "../../shared/conversation/index.ts";

export type Consent = "file" | "host";

type WebFileState =
  | { readonly status: "loading" | "failed" }
  | { readonly status: "unasked"; readonly address: string; readonly host: string }
  | { readonly status: "ready"; readonly url: string };

type ReadWebFile = (request: { readonly address: string; readonly consent?: Consent }) => Promise<WebFile>;

const LOADING = { status: "loading" } as const;
const FAILED = { status: "failed" } as const;

/** Loaded files are kept as long as the page exists, like the texts that refer to them. */
export class WebFiles {
  readonly #read: ReadWebFile;
  readonly #states = new Map<string, WebFileState>();
  readonly #listeners = new Set<() => void>();

  constructor(read: ReadWebFile) {
    this.#read = read;
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  stateOf(address: string): WebFileState {
    return this.#states.get(address) ?? LOADING;
  }

  /** Called when a text with this address is shown. */
  meet(address: string): void {
    if (!this.#states.has(address)) void this.#load(address, { address });
  }

  async load(address: string, consent: Consent): Promise<void> {
    const state = this.stateOf(address);
    if (state.status !== "unasked") return;
    await this.#load(address, { address: state.address, consent });
    if (consent === "file") return;
    for (const [other, { status, ...rest }] of this.#states) {
      if (status === "unasked" && "host" in rest && rest.host === state.host)
        void this.#load(other, { address: other });
    }
  }

  async #load(address: string, request: Parameters<ReadWebFile>[0]): Promise<void> {
    this.#put(address, LOADING);
    this.#put(address, await this.#read(request).then(stateFrom, () => FAILED));
  }

  #put(address: string, state: WebFileState): void {
    this.#states.set(address, state);
    for (const listener of this.#listeners) listener();
  }
}

async function stateFrom(file: WebFile): Promise<WebFileState> {
  if (file.state === "unasked") return { status: "unasked", address: file.address, host: file.host };
  if (file.state === "missing") return FAILED;
  // The file is only used as a picture or a sound, never as a document.
  const mediaType = /^(image|audio|video)\//.test(file.mediaType) ? file.mediaType : "application/octet-stream";
  const content = await fetch(`data:${mediaType};base64,${file.contentBase64}`);
  return { status: "ready", url: URL.createObjectURL(await content.blob()) };
}

const never = () => () => {};

export function useWebFile(files: WebFiles | undefined, address: string | undefined): WebFileState {
  const read = useCallback(() => (address && files?.stateOf(address)) || FAILED, [files, address]);
  useEffect(() => {
    if (address) files?.meet(address);
  }, [files, address]);
  return useSyncExternalStore(files?.subscribe ?? never, read, read);
}
