import { useState } from "react";
import { errorMessage } from "../../../../shared/index.ts";
import { Button, Dialog, defineMessages, Field, showDialog, TextArea } from "../../../ui-kit/index.ts";
import { setMessage, type ViewContext } from "../../view/index.ts";
import styles from "../editing/editing.module.css";
import { t as shared } from "../messages.ts";
import { insertEquationImage } from "../pictures/insert-picture.ts";
import { equationToMathml } from "./mathml.ts";
import { EQUATION_FONT, measureMathml, rasterizeMathml } from "./rasterize.ts";

const t = defineMessages({
  title: ["插入公式", "Insert equation"],
  source: ["公式（LaTeX 写法）", "Equation, as in LaTeX"],
  preview: ["预览", "Preview"],
  insert: ["插入", "Insert"],
  samples: ["示例", "Samples"],
});

const SAMPLES = [
  "x=\\frac{-b\\pm\\sqrt{b^2-4ac}}{2a}",
  "\\sum_{i=1}^{n}{x_i}",
  "\\int_0^1{f(x)dx}",
  "\\begin{pmatrix}a&b\\\\c&d\\end{pmatrix}",
];

interface Props {
  readonly context: ViewContext;
  readonly onClose: () => void;
}

function converted(source: string): { readonly mathml: string } | { readonly failure: string } {
  try {
    return { mathml: equationToMathml(source) };
  } catch (error) {
    return { failure: errorMessage(error) };
  }
}

function EquationDialog({ context, onClose }: Props) {
  const [source, setSource] = useState(SAMPLES[0] ?? "");
  const result = converted(source);
  const mathml = "mathml" in result ? result.mathml : undefined;

  async function submit(): Promise<void> {
    if (!mathml) return;
    try {
      const { width, height } = measureMathml(mathml);
      const picture = await rasterizeMathml(mathml, width, height);
      onClose();
      insertEquationImage(context, picture, width, height);
    } catch (error) {
      setMessage(errorMessage(error) || shared.appPictureFailed());
    }
  }

  return (
    <Dialog
      title={t.title()}
      width={560}
      onClose={onClose}
      onSubmit={() => void submit()}
      submitLabel={t.insert()}
      submitDisabled={!mathml || source.trim() === ""}
    >
      <Field label={t.source()} layout="column" {...("failure" in result && { error: result.failure })}>
        <TextArea className={styles.source} spellCheck={false} value={source} onValueChange={setSource} />
      </Field>
      <div className={styles.samples}>
        {SAMPLES.map((sample, at) => (
          <Button key={sample} onClick={() => setSource(sample)}>{`${t.samples()} ${at + 1}`}</Button>
        ))}
      </div>
      <div
        role="img"
        aria-label={t.preview()}
        className={styles.equation}
        style={{ fontFamily: EQUATION_FONT.family }}
        // biome-ignore lint/security/noDangerouslySetInnerHtml: the converter escapes all text that was typed
        dangerouslySetInnerHTML={{ __html: mathml ?? "" }}
      />
    </Dialog>
  );
}

export function openEquationDialog(context: ViewContext) {
  if (!context.lazyWorkbookRef.current) return setMessage(shared.appPictureNeedsFile());
  void showDialog((close) => <EquationDialog context={context} onClose={() => close()} />);
}
