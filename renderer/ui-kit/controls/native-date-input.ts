const INPUTS = 'input:is([type="date"], [type="month"], [type="time"], [type="datetime-local"])';

/**
 * Extends the button of the browser's date and time fields over the whole field, so that a click anywhere opens the
 * picker.
 */
export const NATIVE_DATE_INPUT_CSS = `
${INPUTS} {
  --picker-size: 1em;
  --picker-gap: 4px;
  position: relative;

  &[type="time"] {
    --picker-size: 1.05em;
    --picker-gap: 14px;
  }
  &::-webkit-datetime-edit {
    padding-right: calc(var(--picker-size) + var(--picker-gap));
  }
  &::-webkit-calendar-picker-indicator {
    position: absolute;
    inset: 0;
    width: auto;
    height: auto;
    margin: 0;
    padding: 0;
    background-color: transparent;
    background-position: right 8px center;
    background-size: var(--picker-size);
    cursor: pointer;
  }
}`;
