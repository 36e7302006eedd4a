/** Type declarations for the functions that are used here, since the library has none. */
declare module "x11" {
  type Reply<Value> = (error: Error | null, value: Value) => unknown;

  export interface Client {
    InternAtom(onlyIfExists: boolean, name: string, reply: Reply<number>): void;
    GetProperty(
      ...request: [remove: 0, window: number, name: number, type: 0, offset: 0, longs: number, Reply<{ data: Buffer }>]
    ): void;
    SendEvent(window: number, propagate: 0, mask: number, event: Buffer): void;
    GetInputFocus(reply: Reply<unknown>): void;
    terminate(): void;
    on(event: "error", listener: (error: Error) => void): void;
  }

  export interface Display {
    readonly client: Client;
    readonly screen: readonly { readonly root: number }[];
  }

  export function createClient(reply: Reply<Display>): Client;
}
