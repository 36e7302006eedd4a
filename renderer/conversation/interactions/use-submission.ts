import { createContext, useContext, useState } from "react";
import { type InteractionAction, submitInteractionAction } from "./answering.ts";

/** The function that sends answers to the backend. Cards outside the conversation page have another one. */
export const SubmitActionContext = createContext(submitInteractionAction);

/** Sends one answer at a time. It is identified by the name of its button. When it is accepted, the card disappears. */
export function useSubmission<Name extends string>() {
  const send = useContext(SubmitActionContext);
  const [{ underWay, failure }, setState] = useState<{ underWay?: Name; failure?: string }>({});
  /** Returns whether the answer was accepted. */
  async function submit(name: Name, action: InteractionAction): Promise<boolean> {
    if (underWay) return false;
    setState({ underWay: name });
    const result = await send(action);
    if (result.status === "error") setState({ failure: result.message });
    return result.status !== "error";
  }
  return { underWay, failure, submit };
}
