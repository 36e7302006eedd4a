/** The components, styles and commands for all pages. See README.md. */
export { classNames } from "./class-names.ts";
export { ColorButton, ColorPicker } from "./colors/color-picker.tsx";
export type { ColorChoice, ThemeColor } from "./colors/palette.ts";
export {
  type Appearance,
  type Command,
  isAvailable,
  type MenuEntry,
  type MenuItems,
  type PopupContent,
  type StateSource,
  type Submenu,
  textIn,
} from "./commands/command.ts";
export { CommandButton, ToolButton } from "./commands/command-button.tsx";
export { CommandProvider, useCommandState, usePerform } from "./commands/command-provider.tsx";
export { commandForKey, formatKeys, IS_MAC, isComposing } from "./commands/keys.ts";
export { Button, IconButton } from "./controls/button.tsx";
export { BatchCheckbox, Checkbox, RadioGroup, Switch } from "./controls/choice.tsx";
export { Combobox } from "./controls/combobox.tsx";
export { Field } from "./controls/field.tsx";
export { Gallery } from "./controls/gallery.tsx";
export { NATIVE_DATE_INPUT_CSS } from "./controls/native-date-input.ts";
export { NumberField } from "./controls/number-field.tsx";
export { nextEnabledOptionIndex, type Option } from "./controls/options.ts";
export { SegmentedControl } from "./controls/segmented-control.tsx";
export { Select } from "./controls/select.tsx";
export { Slider } from "./controls/slider.tsx";
export { PasswordField, TextArea, TextInput } from "./controls/text-input.tsx";
export { isChrome, isTextField, keepFocus, returnFocus } from "./focus.ts";
export { followPointer } from "./follow-pointer.ts";
export { Icon, MaskIcon, SelectChevron, VarnIcons, WarningTriangleIcon } from "./icons/icon.tsx";
export type { IconName } from "./icons/icon-table.ts";
export { EXPERT_DEBATE_ICON, type TaskType, ThreadTaskIcon, taskIconForTitle } from "./icons/task-icon.tsx";
export { later } from "./later.tsx";
export { Details } from "./layout/details.tsx";
export { EmptyDataState, EmptyState, NoSearchResultsState } from "./layout/empty-state.tsx";
export { ErrorBoundary } from "./layout/error-boundary.tsx";
export { PagePart } from "./layout/page-part.tsx";
export { ProgressBar, Spinner } from "./layout/progress.tsx";
export { PaneSection, SidePane } from "./layout/side-pane.tsx";
export { Splitter } from "./layout/splitter.tsx";
export { type Column, Table } from "./layout/table.tsx";
export { Tabs } from "./layout/tabs.tsx";
export { Tag } from "./layout/tag.tsx";
export { currentLanguage, defineMessages, inLanguage, setLanguage, type Text, textOf } from "./messages.ts";
export { playSpriteWhileVisible } from "./motion/sprite.ts";
export { watchVisibility } from "./motion/visibility.ts";
export { askName } from "./overlays/ask-name.tsx";
export { closePopups } from "./overlays/close-popups.ts";
export { Dialog } from "./overlays/dialog.tsx";
export { confirm, confirmLeaving, showDialog } from "./overlays/dialog-host.tsx";
export { useDropdownItemTooltip } from "./overlays/item-tooltip.tsx";
export { ContextMenu, Menu, MenuAt } from "./overlays/menu.tsx";
export { PopupCommand } from "./overlays/menu-items.tsx";
export { guardOverlay, setOverlayGuard } from "./overlays/overlay-guard.ts";
export { Popover, PopoverAt } from "./overlays/popover.tsx";
export { chooseRecentFile } from "./overlays/recent-files.tsx";
export { toast } from "./overlays/toast.tsx";
export { Tooltip } from "./overlays/tooltip.tsx";
export {
  commandsOf,
  type GallerySection,
  type RibbonGallery,
  type RibbonGroup,
  type RibbonItem,
  type RibbonTab,
} from "./ribbon/layout.ts";
export { Ribbon } from "./ribbon/ribbon.tsx";
export { RibbonRoom } from "./ribbon/ribbon-room.tsx";
export { StatusBar } from "./ribbon/status-bar.tsx";
export { applyTheme, chooseTheme, restoreTheme, THEMES, type Theme } from "./theme/theme.ts";
export { holdKeys, keysAwaiting, keysUntil, releaseKeys, takeKeys } from "./typed-ahead.ts";
export { type TypingHost, typingContext } from "./typing-context.ts";
export { UiRoot } from "./ui-root.tsx";
export { UserError, wordsFor } from "./user-errors.ts";
