import { useCallback, useEffect, useState } from "react";
import { callBackend } from "../../backend-access/index.ts";
import { cleanTitle } from "../task-view.ts";
import { t } from "../texts.ts";

const DEFAULT_THREAD = "default";

interface ConversationOption {
  readonly value: string;
  readonly label: string;
  readonly participants: readonly string[];
  readonly lastActiveAt: number;
}

/** The threads into which a task can deliver, asked for as soon as they are wanted. */
export function useConversationOptions(enabled: boolean) {
  const [sessionOptions, setOptions] = useState<readonly ConversationOption[]>([]);
  const [sessionsLoading, setLoading] = useState(false);
  const [sessionsError, setError] = useState(false);
  const reloadSessions = useCallback(async () => {
    setLoading(true);
    setError(false);
    try {
      const { threads } = await callBackend("listThreads");
      const known = threads.filter(({ id }) => id !== DEFAULT_THREAD);
      setOptions(
        known.map(({ id, title, participants, lastActiveAt }) => ({
          value: id,
          label: cleanTitle(title) || t.unnamedThread(),
          participants,
          lastActiveAt,
        })),
      );
    } catch {
      setOptions([]);
      setError(true);
    }
    setLoading(false);
  }, []);
  useEffect(() => {
    if (enabled) void reloadSessions();
  }, [enabled, reloadSessions]);
  return { sessionOptions, sessionsLoading, sessionsError, reloadSessions };
}
