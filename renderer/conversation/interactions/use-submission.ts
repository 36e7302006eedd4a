import { createContext, useContext, useState } from "react";
import { type InteractionAction, submitInteractionAction } from "./answering.ts";

/** How answers reach the backend. A card outside the conversation page has a way of its own. */
export const AnswerRoad = createContext(submitInteractionAction);

/** One answer at a time, known by the name of its button. When it is taken, the card goes. */
export function useSubmission<Name extends string>() {
  const send = useContext(AnswerRoad);
  const [{ underWay, failure }, setState] = useState<{ underWay?: Name; failure?: string }>({});
  /** Answers whether it was taken. */
  async function submit(name: Name, action: InteractionAction): Promise<boolean> {
    if (underWay) return false;
    setState({ underWay: name });
    const result = await send(action);
    if (result.status === "error") setState({ failure: result.message });
    return result.status !== "error";
  }
  return { underWay, failure, submit };
}
