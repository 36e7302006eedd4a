/** Whether an address names a file on the person's computer, which the page can't read. */
export function isLocalReference(url: string): boolean {
  return /^(file:|[a-z]:[\\/]|\\\\|\/(?!uploads\/|api\/|examples\/))/i.test(url);
}
