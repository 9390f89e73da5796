"""Prints documents with LibreOffice: python3 print-office.py SOFFICE PROFILE

Does what a person would do before they print a document for somebody else, which no option of LibreOffice's own
conversion does: wide tables are fitted to the paper, and changes are taken as accepted. SOFFICE is LibreOffice's
program, PROFILE the option that selects its settings. Each line that it is given then holds the addresses of a document and
of its result, and is answered with one.
"""

import shutil
import subprocess
import sys
import time
from contextlib import suppress
from functools import cache
from math import sqrt
from typing import Any

import uno
from com.sun.star.beans import PropertyValue
from com.sun.star.connection import NoConnectException
from com.sun.star.io import IOException
from com.sun.star.lang import IllegalArgumentException
from com.sun.star.sheet.CellFlags import DATETIME, VALUE
from com.sun.star.sheet.FormulaResult import VALUE as NUMBER
from com.sun.star.uno import Exception as UnoException

# LibreOffice's objects have no types that Python knows.
Uno = Any

UNREADABLE = 3
# LibreOffice passes over a longer number.
NEVER = uno.Any("short", 0)
PIPE = "pipe,name=printing;urp"
STILL_STARTING = 0.02

# A table that fits upright once it is this much smaller stays upright.
SLIGHTLY_SMALLER = 0.8
# Letters of usual size are as small as a footnote then.
SMALLEST = 0.6
# The long side of A2, in hundredths of a millimetre. LibreOffice loses rows where hundreds of them share a page.
WIDEST = 59_400
# One stray cell makes a sheet of thousands of columns, whose rows LibreOffice has no memory for.
ROWS_LOOKED_AT, CELLS_LOOKED_AT = 5000, 1_000_000
# The largest of a column.
RESULTS_LOOKED_AT = 5
# Of a usual letter, in hundredths of a millimetre for each point of its size.
LETTER_WIDTH = 18


def main(program: str, profile: str) -> None:
    options = ["--headless", "--norestore", "--nolockcheck", "--nodefault", f"--accept={PIPE}"]
    with subprocess.Popen([program, profile, *options]) as office:
        services = connect(office)
        desktop = services.createInstance("com.sun.star.frame.Desktop")
        try:
            for line in sys.stdin:
                print_document(services, desktop, *line.split())
                print("printed", flush=True)
        finally:
            desktop.terminate()


def connect(office: "subprocess.Popen[bytes]") -> Uno:
    here = uno.getComponentContext()
    resolver = here.ServiceManager.createInstance("com.sun.star.bridge.UnoUrlResolver")
    while True:
        try:
            return resolver.resolve(f"uno:{PIPE};StarOffice.ServiceManager")
        except NoConnectException:
            if office.poll() is not None:
                raise
            time.sleep(STILL_STARTING)


def print_document(services: Uno, desktop: Uno, source: str, target: str) -> None:
    options = settings(Hidden=True, MacroExecutionMode=NEVER, UpdateDocMode=NEVER)
    # Some print the path at which they lie.
    place = shutil.copy(uno.fileUrlToSystemPath(source), "/")
    try:
        document = desktop.loadComponentFromURL(uno.systemPathToFileUrl(place), "_blank", 0, options)
    except (IllegalArgumentException, IOException):
        document = None
    if document is None:
        sys.exit(UNREADABLE)
    kind = "writer"
    if document.supportsService("com.sun.star.sheet.SpreadsheetDocument"):
        kind = "calc"
        papers = document.StyleFamilies.getByName("PageStyles")
        for sheet in document.Sheets:
            # A sheet that can't be prepared is printed as it is.
            with suppress(UnoException):
                if is_open(sheet):
                    show_numbers(sheet, document.NumberFormats)
                    show_sums(sheet, document.NumberFormats)
                fit_columns(sheet, papers.getByName(sheet.PageStyle))
    elif document.supportsService("com.sun.star.presentation.PresentationDocument"):
        kind = "impress"
    elif document.supportsService("com.sun.star.text.TextDocument"):
        frame = document.CurrentController.Frame
        dispatcher = services.createInstance("com.sun.star.frame.DispatchHelper")
        dispatcher.executeDispatch(frame, ".uno:AcceptAllTrackedChanges", "", 0, ())
        show_conditional_texts(document.TextFields)
    document.storeToURL(target, settings(FilterName=f"{kind}_pdf_Export"))
    document.close(False)


def show_conditional_texts(fields: Uno) -> None:
    """LibreOffice 7.4 reads only what Word's "IF" said last, and prints nothing of it."""
    for field in fields:
        if field.supportsService("com.sun.star.text.textfield.ConditionalText") and not field.Condition:
            field.TrueContent = field.FalseContent = field.CurrentPresentation


def settings(**values: object) -> tuple[PropertyValue, ...]:
    return tuple(PropertyValue(Name=name, Value=value) for name, value in values.items())


def is_open(sheet: Uno) -> bool:
    """With a password, it stays as its author left it: only its paper can be changed."""
    try:
        sheet.unprotect("")
    except IllegalArgumentException:
        pass
    return not sheet.isProtected()


def show_numbers(sheet: Uno, formats: Uno) -> None:
    """On paper, nobody can widen the column of a number that shows as "###". One without a format is rounded instead,
    if it has decimals."""
    columns = sheet.Columns
    width_of = cache(lambda column: columns.getByIndex(column).Width)
    for cells in sheet.getUniqueCellFormatRanges():
        if formats.getByKey(cells.NumberFormat).FormatString != "General":
            shrink(cells.queryContentCells(VALUE + DATETIME))
            shrink(cells.queryFormulaCells(NUMBER))
            continue
        letter = cells.CharHeight * LETTER_WIDTH
        for area in cells.queryContentCells(VALUE):
            first = area.RangeAddress.StartColumn
            for column, numbers in enumerate(zip(*area.getDataArray())):
                if any(number % 1 for number in numbers):
                    continue
                letters = len(str(int(max(map(abs, numbers))))) + 3
                if letters * letter > width_of(first + column):
                    area.getCellRangeByPosition(column, 0, column, len(numbers) - 1).ShrinkToFit = True


def show_sums(sheet: Uno, formats: Uno) -> None:
    """A sum whose cell has no format takes that of what it adds up, and then isn't rounded either."""
    used = beginning_of(sheet)
    columns = zip(zip(*used.getDataArray()), zip(*used.getFormulaArray()))
    for column, cells in enumerate(columns):
        rows = enumerate(zip(*cells))
        results = sorted((abs(value), row) for row, (value, formula) in rows if is_result(value, formula))
        largest = [used.getCellByPosition(column, row) for _, row in results[-RESULTS_LOOKED_AT:]]
        if any(formats.getByKey(cell.NumberFormat).FormatString != "General" for cell in largest):
            shrink(sheet.Columns.getByIndex(column).queryFormulaCells(NUMBER))


def is_result(value: str | float, formula: str) -> bool:
    return isinstance(value, float) and formula.startswith("=")


def shrink(cells: Uno) -> None:
    if cells.Count > 0:
        cells.IsTextWrapped = False
        cells.ShrinkToFit = True


def fit_columns(sheet: Uno, paper: Uno) -> None:
    """Whoever has set breaks between columns, or a number of pages, wants them so."""
    if paper.ScaleToPages + paper.ScaleToPagesX + paper.ScaleToPagesY > 0:
        return
    if any(each.ManualBreak for each in sheet.getColumnPageBreaks()):
        return
    if not sheet.isProtected():
        make_room_for_text(sheet)
    margins = paper.LeftMargin + paper.RightMargin
    needed = printed_width(sheet) * paper.PageScale / 100
    if needed <= paper.Width - margins and paper.PageScale < 100:
        return

    width, height = paper.Width, paper.Height
    if width < height and needed * SLIGHTLY_SMALLER > width - margins:
        width, height = height, width
        paper.IsLandscape = True
    # The next size of paper, and the next, then several pages side by side: the letters stay readable.
    while needed * SMALLEST > width - margins and width * sqrt(2) <= WIDEST:
        width, height = round(width * sqrt(2)), round(height * sqrt(2))
    paper.Width, paper.Height = width, height
    paper.ScaleToPagesX = int(needed * SMALLEST / (width - margins)) + 1
    paper.ScaleToPagesY = 0


def make_room_for_text(sheet: Uno) -> None:
    """A text that goes on over the empty cells beside it would be cut off behind the last column that is in use."""
    if sheet.getPrintAreas():
        return
    end = end_of(sheet)
    largest = max(cells.CharHeight for cells in sheet.getUniqueCellFormatRanges()) * LETTER_WIDTH
    left_of = cache(lambda column: left_edge(sheet, column))
    texts = []
    for row, values in enumerate(beginning_of(sheet).getDataArray()):
        column = max((at for at, value in enumerate(values) if value != ""), default=0)
        letters = len(str(values[column]))
        texts.append((left_of(column) + letters * largest, column, row, letters))
    edge = used = right_edge(sheet, end.EndColumn)
    for furthest, column, row, letters in sorted(texts, reverse=True):
        if furthest <= edge:
            break
        edge = max(edge, end_of_text(sheet.getCellByPosition(column, row), letters))
    if edge == used:
        return
    column = end.EndColumn
    while right_edge(sheet, column) < edge:
        column += 1
    # A narrow column that isn't empty ends the page. The text would end before it.
    sheet.Columns.getByIndex(column + 1).Width = 10
    sheet.getCellByPosition(column + 1, 0).String = " "


def end_of_text(cell: Uno, letters: int) -> float:
    if letters <= 10 or cell.FormulaResultType2 == NUMBER or cell.IsTextWrapped or cell.IsMerged:
        return 0
    return cell.Position.X + letters * cell.CharHeight * LETTER_WIDTH


def printed_width(sheet: Uno) -> int:
    last = end_of(sheet).EndColumn
    # Some programs name whole rows.
    areas = [(area.StartColumn, min(area.EndColumn, last)) for area in sheet.getPrintAreas()]
    width = max((right_edge(sheet, end) - left_edge(sheet, start) for start, end in areas), default=0)
    if width > 0:
        return width
    drawings = [drawing.Position.X + drawing.Size.Width for drawing in sheet.DrawPage]
    return max([right_edge(sheet, last), *drawings])


def end_of(sheet: Uno) -> Uno:
    cursor = sheet.createCursor()
    cursor.gotoEndOfUsedArea(False)
    return cursor.RangeAddress


def beginning_of(sheet: Uno) -> Uno:
    """All cells that are in use, unless there are very many."""
    end = end_of(sheet)
    last_row = min(end.EndRow, ROWS_LOOKED_AT, CELLS_LOOKED_AT // (end.EndColumn + 1))
    return sheet.getCellRangeByPosition(0, 0, end.EndColumn, last_row)


def left_edge(sheet: Uno, column: int) -> int:
    return sheet.getCellByPosition(column, 0).Position.X


def right_edge(sheet: Uno, column: int) -> int:
    return left_edge(sheet, column) + sheet.getCellByPosition(column, 0).Size.Width


if __name__ == "__main__":
    main(*sys.argv[1:])
