import { useEffect, useState } from "react";
import { FONT_SIZE_SCALES } from "../../../shared/index.ts";
import { chooseTheme, Select, Tag, THEMES } from "../../ui-kit/index.ts";
import { autoStart, CLOSE_ACTIONS, closeAction, fontScale, pet, preventSleep } from "./desktop-settings.ts";
import { ExcelAddinSetting } from "./excel-addin-setting.tsx";
import { generativeUi } from "./generative-ui.ts";
import { IdeSetting } from "./ide-setting.tsx";
import { OcrSetting } from "./ocr-setting.tsx";
import { SettingsSection, SettingsSwitchSection } from "./settings-section.tsx";
import { t } from "./texts.ts";
import { VersionSetting } from "./version-setting.tsx";

const SELECT_WIDTH = 200;
const SCALE_NAMES = [t.smallest, t.smaller, t.normal, t.larger, t.largest];

export function GeneralSettings() {
  return (
    <>
      <ThemeSetting />
      <FontScaleSetting />
      <CloseActionSetting />
      <SettingsSwitchSection
        setting={autoStart}
        title={t.autoStart()}
        label={t.toggleAutoStart()}
        switchTestId="user-settings-desktop-auto-start-switch"
      />
      <SettingsSwitchSection setting={preventSleep} title={t.preventSleep()} description={t.preventSleepText()} />
      <SettingsSwitchSection setting={pet} title={t.pet()} description={t.petText()} />
      <SettingsSwitchSection
        setting={generativeUi}
        title={t.generativeUi()}
        tag={<Tag color="orange">Beta</Tag>}
        description={t.generativeUiText()}
        explanation={t.generativeUiDetails()}
        label={t.toggleGenerativeUi()}
        switchTestId="user-settings-a2ui-switch"
      />
      <OcrSetting />
      <ExcelAddinSetting />
      <IdeSetting />
      <VersionSetting />
    </>
  );
}

function ThemeSetting() {
  const [theme, setTheme] = useState(() => THEMES.find((name) => name === document.documentElement.dataset.uiTheme));
  return (
    <SettingsSection
      title={t.theme()}
      action={
        <Select
          label={t.theme()}
          width={SELECT_WIDTH}
          value={theme}
          options={THEMES.map((value) => ({ value, label: t[value]() }))}
          onChange={(next) => {
            chooseTheme(next);
            setTheme(next);
          }}
        />
      }
    />
  );
}

function FontScaleSetting() {
  const { value } = fontScale.useSetting();
  useEffect(() => void fontScale.load(), []);
  if (value === undefined) return null;
  const options = FONT_SIZE_SCALES.map((scale, index) => ({
    value: scale,
    label: (SCALE_NAMES[index] ?? t.normal)(),
  }));
  return (
    <SettingsSection
      title={t.fontScale()}
      action={
        <Select
          label={t.fontScale()}
          width={SELECT_WIDTH}
          value={value}
          options={options}
          onChange={fontScale.change}
        />
      }
    />
  );
}

function CloseActionSetting() {
  const { value } = closeAction.useSetting();
  useEffect(() => void closeAction.load(), []);
  if (value === undefined) return null;
  return (
    <SettingsSection
      title={t.closeAction()}
      action={
        <Select
          label={t.chooseCloseAction()}
          width={SELECT_WIDTH}
          value={CLOSE_ACTIONS.find((action) => action === value)}
          options={CLOSE_ACTIONS.map((action) => ({ value: action, label: t[action]() }))}
          onChange={closeAction.change}
          data-testid="user-settings-desktop-close-action-select"
        />
      }
    />
  );
}
