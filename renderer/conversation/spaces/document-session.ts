import { ended } from "../../../shared/index.ts";
import { offers } from "../backend-access/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { useLoggedOut } from "../session/index.ts";

/** Ends the service's session on this computer when the person logs out, or when their login is refused. */
export function followDocumentSession(): () => void {
  function reset() {
    if (offers("cloudDocuments")) void ended(invokeDesktopChannel("tessary.close", { clearSession: true }));
  }
  const stop = useLoggedOut.subscribe((isLoggedOut) => isLoggedOut && reset());
  return () => {
    stop();
    reset();
  };
}
