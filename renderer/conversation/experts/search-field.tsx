import { IconButton, TextInput } from "../../ui-kit/index.ts";
import styles from "./experts.module.css";
import { t } from "./texts.ts";

interface SearchFieldProps {
  readonly label?: string;
  readonly query: string;
  readonly onChange: (query: string) => void;
}

export function SearchField({ label = t.search(), query, onChange }: SearchFieldProps) {
  return (
    <div className={styles.search}>
      <TextInput icon="search" label={label} placeholder={label} value={query} onValueChange={onChange} />
      {query && <IconButton icon="close" size="xs" label={t.clearSearch()} onClick={() => onChange("")} />}
    </div>
  );
}
