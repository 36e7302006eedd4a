import { Button, Spinner } from "../../ui-kit/index.ts";
import styles from "./channels.module.css";
import { useScanCode } from "./scan-code.ts";
import { t } from "./texts.ts";

interface QrLoginImageProps {
  readonly address: string;
  readonly caption: string;
  readonly label?: string;
}

function QrLoginImage({ address, caption, label = t.weixinCode() }: QrLoginImageProps) {
  return (
    <div className={styles.code}>
      <img src={address} alt={label} width={168} height={168} draggable={false} />
      <span role="status">
        <Spinner decorative size={14} />
        {caption}
      </span>
    </div>
  );
}

interface QrGeneratorProps {
  readonly platformId: string;
  readonly label?: string;
  readonly onAuthorized: () => void;
}

/** A button that creates a code to scan, and the code itself. */
export function QrGenerator({ platformId, label, onAuthorized }: QrGeneratorProps) {
  const [{ status, address }, make] = useScanCode(platformId, onAuthorized);
  const problem = { expired: t.codeExpired, failed: t.codeFailed }[String(status)];
  return (
    <div className={styles.generator}>
      {address ? (
        <QrLoginImage
          address={address}
          label={label}
          caption={status === "scanned" ? t.scanned() : t.waitingForScan()}
        />
      ) : (
        <Button variant="primary" icon="qrCode" loading={status === "making"} onClick={make}>
          {problem ? t.makeCodeAgain() : t.makeCode()}
        </Button>
      )}
      {problem && <p role="alert">{problem()}</p>}
    </div>
  );
}
