import { ended } from "../../../shared/index.ts";
import { offers } from "../backend-access/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { useLoggedOut } from "../session/index.ts";

/** What the service keeps of the person here goes when they log out, which ends the page, and when the login is refused. */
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
