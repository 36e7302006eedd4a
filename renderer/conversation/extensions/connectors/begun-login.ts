/**
 * The state of a login that was started here. A service sends it back with the person, which proves that the login is
 * theirs. It survives a reload of the page.
 */
const KEY = "quorvel-connector-login";

export function noteBegunLogin(loginPage: string): void {
  const state = URL.canParse(loginPage) ? new URL(loginPage).searchParams.get("state") : null;
  if (state) sessionStorage.setItem(KEY, state);
}

/** Returns the state of the login and forgets it, since it is valid for one return only. */
export function takeBegunLogin(): string | undefined {
  const state = sessionStorage.getItem(KEY) ?? undefined;
  sessionStorage.removeItem(KEY);
  return state;
}
