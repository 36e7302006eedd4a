/** The screens that the first one doesn't wait for. */
import { useParams } from "react-router";
import { ThreadScreen } from "../conversation/index.ts";

export {
  ArchiveScreen,
  EditExpertScreen,
  ExpertScreen,
  ExpertsScreen,
  ModelsScreen,
  NativeSlidesPage,
  NewExpertScreen,
  TrashScreen,
} from "../conversation/index.ts";

export function OpenThread() {
  const { threadId = "" } = useParams();
  return <ThreadScreen key={threadId} threadId={threadId} />;
}
