const EXTENSIONS_BY_ICON = {
  "files-pdf": ["pdf"],
  "files-docx": ["doc", "docx"],
  "files-xlsx": ["xls", "xlsx", "xlsm", "xlsb"],
  "files-ppt": ["ppt", "pptx"],
  "file-md": ["md"],
  "files-csv": ["csv"],
  "files-txt": ["txt", "text"],
  "file-html": ["html", "htm"],
  "file-py": ["py", "python"],
  "file-json": ["json"],
  "file-ini": ["ini", "cfg", "conf"],
  "file-sh": ["sh", "bash", "zsh"],
  "file-gitignore": ["gitignore"],
  "file-zip": ["zip", "rar", "7z", "tar", "gz"],
};

/** The extension in lower case, without the dot. */
export function extensionOf(fileName: string): string {
  return /\.([^./\\]+)$/.exec(fileName)?.[1]?.toLowerCase() ?? "";
}

export function fileIconForName(fileName: string): string {
  const extension = extensionOf(fileName);
  const icon = Object.entries(EXTENSIONS_BY_ICON).find(([, extensions]) => extensions.includes(extension));
  return `/icons/${icon?.[0] ?? "file"}.svg`;
}
