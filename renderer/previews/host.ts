import { type ComponentType, createContext, useContext } from "react";
import type { RouteAnswer, RouteInput, RouteName, Send } from "../../shared/conversation/index.ts";
import type { RichContentHost, WebFiles } from "../rich-content/index.ts";
import type { PageStorage } from "./html/page-storage.ts";

/** Calls a route of the backend. Errors have a message for people. */
export type CallBackend = <Name extends RouteName>(
  name: Name,
  input: RouteInput<Name>,
  options?: { readonly signal?: AbortSignal },
) => Promise<RouteAnswer<Name>>;

export interface ReportExportProps {
  readonly name: string;
  /** The text as Markdown. */
  readonly text: string;
  /** The titles of the cited sources by their addresses. */
  readonly sourceTitles: ReadonlyMap<string, string> | undefined;
  readonly host: RichContentHost;
}

/** The functions that previews need from the page around them. */
export interface PreviewHost {
  readonly call: CallBackend;
  /** Sends a GET request with the page's session. Responses with an error status are returned, too. */
  readonly fetch: (address: string, options: { readonly signal: AbortSignal }) => Promise<Response>;
  readonly copyText: (text: string) => Promise<boolean>;
  /** Loads pictures from the web that a text refers to. */
  readonly webFiles?: WebFiles;
  /** Saves a file in the person's downloads folder. The host shows the result. */
  readonly saveFile: (name: string, content: Blob) => void;
  /** Opens a file in a new tab. */
  readonly openFile: (path: string) => void;
  /** Replaces a page of a deck by another one of the same deck. */
  readonly turnPage?: (from: string, to: string) => void;
  readonly openLink: (url: string, title?: string) => void;
  /** Stores the data of web pages. */
  readonly pageStorage?: PageStorage;
  /** Saves a report in the formats of office programs. */
  readonly ReportExport?: ComponentType<ReportExportProps>;
  /**
   * Sends a message to the thread in the name of the person. Returns whether that succeeded. If it didn't, the host
   * tells them why.
   */
  readonly sendMessage: (message: Pick<Send, "content" | "displayContentBlocks" | "agentContent">) => Promise<boolean>;
}

/** The value must keep its identity, since previews read their files again when it changes. */
export const PreviewHostProvider = createContext<PreviewHost | undefined>(undefined);

export function usePreviewHost(): PreviewHost {
  const host = useContext(PreviewHostProvider);
  if (!host) throw new Error("A preview needs a PreviewHostProvider around it");
  return host;
}
