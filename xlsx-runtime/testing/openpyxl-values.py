"""Prints the values that openpyxl reads from a workbook, for each sheet, with dates left as their numbers."""
import json, sys, warnings
import openpyxl

warnings.simplefilter("ignore")
book = openpyxl.load_workbook(sys.argv[1], data_only=True, read_only=True)
book._date_formats = set()
values = {}
for sheet in book.worksheets:
    sheet.reset_dimensions()
    values[sheet.title] = [
        [cell.row - 1, cell.column - 1, openpyxl.utils.datetime.to_excel(cell.value, book.epoch) if cell.data_type == "d" else cell.value]
        for row in sheet.iter_rows() for cell in row if cell.value not in (None, "")
    ]
print(json.dumps(values))
