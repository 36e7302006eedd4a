import { CommandType, Direction, ICommandService } from "@univerjs/core";
import { DeviceInputEventType } from "@univerjs/engine-render";
import {
  EditingRenderController,
  IEditorBridgeService,
  MoveSelectionEnterAndTabCommand,
  SetCellEditVisibleOperation,
} from "@univerjs/sheets-ui";
import { IShortcutService, KeyCode, MetaKeys } from "@univerjs/ui";
import { isRecord } from "../../../shared/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../grid/index.ts";

const LEAVE = "workbook.operation.leave-cell-backwards";
/** This priority is before the shortcuts of the grid's editors. */
const PRIORITY = 950;

/** Codes for moving backwards, which replace the grid's own codes for the keys that end editing. */
export const BACK = { tab: KeyCode.TAB | MetaKeys.SHIFT, enter: KeyCode.ENTER | MetaKeys.SHIFT } as const;

/** The private method by which the grid selects the next cell after editing. */
interface Leaving {
  _moveSelection(keycode: number, unitId: string, sheetId: string): void;
}

/**
 * Makes Shift+Tab and Shift+Enter enter the text and move backwards. The grid only supports moving forwards. With
 * Shift+Tab, the browser would move the focus out of the grid, and further text would be lost.
 */
export function moveBackwardsWithShift({ univer, api }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const commands = injector.get(ICommandService);
  const cells = injector.get(IEditorBridgeService);
  const keys = injector.get(IShortcutService);
  let unwrap: Disposer | undefined;

  const move = (own: Leaving["_moveSelection"]) => (keycode: number, unitId: string, sheetId: string) => {
    // The grid passes the sheet on which cells were last selected for the formula. The selection has to move on the
    // visible one.
    const home = api.getActiveWorkbook()?.getActiveSheet().getSheetId() ?? sheetId;
    if (keycode !== BACK.tab && keycode !== BACK.enter) return own(keycode, unitId, home);
    const way =
      keycode === BACK.tab
        ? { keycode: KeyCode.TAB, direction: Direction.LEFT }
        : { keycode: KeyCode.ENTER, direction: Direction.UP };
    void commands.executeCommand(MoveSelectionEnterAndTabCommand.id, way);
  };
  const opening = wrapMethod(cells, "changeVisible", (change) => (visibility) => {
    // The controller exists only after a sheet was drawn.
    unwrap ??= wrapMethod(injector.get(EditingRenderController) as unknown as Leaving, "_moveSelection", move);
    change(visibility);
  });

  const registered = [
    commands.registerCommand({
      id: LEAVE,
      type: CommandType.OPERATION,
      handler(_accessor, params) {
        cells.disableForceKeepVisible();
        const leaving = {
          visible: false,
          eventType: DeviceInputEventType.Keyboard,
          unitId: cells.getEditLocation()?.unitId,
        };
        return commands.syncExecuteCommand(SetCellEditVisibleOperation.id, {
          ...leaving,
          ...(isRecord(params) && params),
        });
      },
    }),
    ...Object.values(BACK).map((keycode) =>
      keys.registerShortcut({
        id: LEAVE,
        binding: keycode,
        priority: PRIORITY,
        preconditions: () => cells.isVisible().visible,
        staticParameters: { keycode },
      }),
    ),
  ];
  return inReverse([opening, () => unwrap?.(), ...registered.map((one) => () => one.dispose())]);
}
