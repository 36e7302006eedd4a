/** Makes the browser show the system's own dialog for opening files. */

export function createSystemPicker() {
  let files: FileList | null = null;

  /**
   * Shows the dialog, which requires an input of the person. Returns the number of chosen files, and how long the
   * dialog was open.
   */
  function pickFiles(accept: string, multiple: boolean): Promise<{ count: number; openMs: number }> {
    return new Promise((answer) => {
      const input = document.createElement("input");
      Object.assign(input, { type: "file", accept, multiple, hidden: true });
      const openedAt = performance.now();
      const end = () => {
        files = input.files;
        input.remove();
        answer({ count: files?.length ?? 0, openMs: performance.now() - openedAt });
      };
      input.onchange = end;
      input.oncancel = end;
      document.body.append(input);
      input.click();
    });
  }

  return { pickFiles, pickedFile: (index: number) => files?.item(index) };
}
