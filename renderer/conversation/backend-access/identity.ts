import { create } from "zustand";
import { SESSION_HEADER } from "../../../shared/conversation/index.ts";

interface Identity {
  /** The person's id. Empty while nobody is signed in. */
  readonly userId: string;
  readonly userName: string;
  /**
   * The session's token, which only the page that has signed in knows. It is never stored: after a reload, the cookie
   * alone proves the session.
   */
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
