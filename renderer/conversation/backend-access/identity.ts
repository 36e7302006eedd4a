import { create } from "zustand";
import { SESSION_HEADER } from "../../../shared/conversation/index.ts";

export interface Identity {
  /** Empty while nobody is signed in. */
  readonly userId: string;
  readonly userName: string;
  /** Known only to the page that logged in, and never stored: after a reload the cookie alone speaks for the session. */
  readonly token?: string;
}

export const useIdentity = create<Identity>(() => ({ userId: "", userName: "" }));

export function identityHeaders(): Record<string, string> {
  const { userId, token } = useIdentity.getState();
  return {
    "X-Quorvel-User": userId,
    "X-Trace-Id": crypto.randomUUID(),
    ...(token && { Authorization: `Bearer ${token}`, [SESSION_HEADER]: token }),
  };
}
