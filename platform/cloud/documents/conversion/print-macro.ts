/**
 * Builds a Basic library for LibreOffice whose `Main` loads a document hidden, prepares it by its
 * kind, exports it as PDF and closes it. For each sheet, `ShowNumbers` shrinks numbers into their
 * cells before `FitColumns` chooses the direction, the paper and the pages side by side. On
 * upright A4 with 17,000 between the margins, a sheet 20,000 wide stays upright, as 16,000 fits.
 * One of 60,000 turns to landscape, where 36,000 exceeds 25,700, so the paper grows once, to about
 * 42,000, and a single page across is enough.
 */
const XML = '<?xml version="1.0" encoding="UTF-8"?>';
/**
 * Both index files, `script.xlc` and `script.xlb`, use this namespace; the module has another. The
 * first lists the library `Standard`, the second its module `Printing`. These names recur in the
 * paths of the files and in `PRINT_MACRO`, so they can only be changed together, or LibreOffice
 * won't find the macro.
 */
const LIBRARY = 'http://openoffice.org/2000/library';

/** A table that fits upright once it is this much smaller stays upright. */
const SLIGHTLY_SMALLER = 0.8;
/** Letters of usual size are as small as a footnote then. */
const SMALLEST = 0.6;
/** The long side of A2, in hundredths of a millimetre. LibreOffice loses rows where hundreds of them share a page. */
const WIDEST = 59_400;

/** One stray cell makes a sheet of thousands of columns, whose rows LibreOffice has no memory for. */
const [ROWS_LOOKED_AT, CELLS_LOOKED_AT] = [5000, 1e6];
/** Of a usual letter, in hundredths of a millimetre for each point of its size. */
const LETTER_WIDTH = 18;

/** How the macro is called on LibreOffice's command line. */
export const PRINT_MACRO = 'macro:///Standard.Printing.Main';

/**
 * The files of a profile that hold the macro. It does what a person would do before they print a document for somebody
 * else, which no option of the conversion does: rows aren't torn apart, and changes are taken as accepted.
 */
export const printMacro = (source: string, target: string): Record<string, string> => ({
  'script.xlc': `${XML}<library:libraries xmlns:library="${LIBRARY}"><library:library library:name="Standard" library:link="false"/></library:libraries>`,
  'Standard/script.xlb': `${XML}<library:library xmlns:library="${LIBRARY}" library:name="Standard"><library:element library:name="Printing"/></library:library>`,
  'Standard/Printing.xba': `${XML}<script:module xmlns:script="http://openoffice.org/2000/script" script:name="Printing" script:language="StarBasic"><![CDATA[
Sub Main
  ' Otherwise a failure opens a window, and waits for somebody to close it.
  On Error Resume Next
  document = StarDesktop.loadComponentFromURL("${source}", "_blank", 0, _
    Array(Setting("Hidden", True), Setting("MacroExecutionMode", 0), Setting("UpdateDocMode", 0)))
  If IsNull(document) Then Exit Sub
  filter = "writer"
  If document.supportsService("com.sun.star.sheet.SpreadsheetDocument") Then
    filter = "calc"
    For Each sheet In document.Sheets
      sheet.unprotect("")
      ShowNumbers(sheet, document.NumberFormats)
      FitColumns(sheet, document.StyleFamilies.getByName("PageStyles").getByName(sheet.PageStyle))
    Next
  ElseIf document.supportsService("com.sun.star.presentation.PresentationDocument") Then
    filter = "impress"
  ElseIf document.supportsService("com.sun.star.text.TextDocument") Then
    frame = document.CurrentController.Frame
    createUnoService("com.sun.star.frame.DispatchHelper").executeDispatch(frame, ".uno:AcceptAllTrackedChanges", "", 0, Array())
  End If
  document.storeToURL("${target}", Array(Setting("FilterName", filter & "_pdf_Export")))
  document.close(False)
End Sub

' On paper, nobody can widen the column of a number that shows as "###". One without a format is rounded instead, if
' it has decimals.
Sub ShowNumbers(sheet, formats)
  For Each cells In sheet.getUniqueCellFormatRanges()
    If formats.getByKey(cells.NumberFormat).FormatString <> "General" Then
      Shrink(cells.queryContentCells(com.sun.star.sheet.CellFlags.VALUE + com.sun.star.sheet.CellFlags.DATETIME))
      Shrink(cells.queryFormulaCells(com.sun.star.sheet.FormulaResult.VALUE))
    Else
      For Each area In cells.queryContentCells(com.sun.star.sheet.CellFlags.VALUE).RangeAddresses
        ShrinkWholeNumbers(sheet.getCellRangeByPosition(area.StartColumn, area.StartRow, area.EndColumn, area.EndRow))
      Next
    End If
  Next
End Sub

Sub ShrinkWholeNumbers(cells)
  rows = cells.getDataArray()
  For column = 0 To UBound(rows(0))
    largest = 0
    For row = 0 To UBound(rows)
      If rows(row)(column) <> Int(rows(row)(column)) Then Goto NextColumn
      largest = Larger(largest, Abs(rows(row)(column)))
    Next
    part = cells.getCellRangeByPosition(column, 0, column, UBound(rows))
    If (Len(CStr(largest)) + 3) * part.CharHeight * ${LETTER_WIDTH} > part.Columns.getByIndex(0).Width Then part.ShrinkToFit = True
    NextColumn:
  Next
End Sub

Sub Shrink(cells)
  If cells.Count = 0 Then Exit Sub
  cells.IsTextWrapped = False
  cells.ShrinkToFit = True
End Sub

' Whoever has set breaks between columns, or a number of pages, wants them so.
Sub FitColumns(sheet, paper)
  If paper.ScaleToPages + paper.ScaleToPagesX + paper.ScaleToPagesY > 0 Then Exit Sub
  For Each pageBreak In sheet.getColumnPageBreaks()
    If pageBreak.ManualBreak Then Exit Sub
  Next
  MakeRoomForText(sheet)
  margins = paper.LeftMargin + paper.RightMargin
  needed = PrintedWidth(sheet) * paper.PageScale / 100
  If needed <= paper.Width - margins And paper.PageScale < 100 Then Exit Sub

  If paper.Width < paper.Height And needed * ${SLIGHTLY_SMALLER} > paper.Width - margins Then
    short = paper.Width
    paper.IsLandscape = True
    paper.Width = paper.Height
    paper.Height = short
  End If
  ' The next size of paper, and the next, then several pages side by side: the letters stay readable.
  Do While needed * ${SMALLEST} > paper.Width - margins And paper.Width * Sqr(2) <= ${WIDEST}
    paper.Width = paper.Width * Sqr(2)
    paper.Height = paper.Height * Sqr(2)
  Loop
  paper.ScaleToPagesX = Int(needed * ${SMALLEST} / (paper.Width - margins)) + 1
  paper.ScaleToPagesY = 0
End Sub

' A text that goes on over the empty cells beside it would be cut off behind the last column that is in use.
Sub MakeRoomForText(sheet)
  If UBound(sheet.getPrintAreas()) >= 0 Then Exit Sub
  cursor = sheet.createCursor()
  cursor.gotoEndOfUsedArea(False)
  column = cursor.RangeAddress.EndColumn
  lastRow = IIf(cursor.RangeAddress.EndRow < ${ROWS_LOOKED_AT}, cursor.RangeAddress.EndRow, ${ROWS_LOOKED_AT})
  If lastRow > ${CELLS_LOOKED_AT} / (column + 1) Then lastRow = Int(${CELLS_LOOKED_AT} / (column + 1))
  rows = sheet.getCellRangeByPosition(0, 0, column, lastRow).getDataArray()
  edge = 0
  For row = 0 To lastRow
    at = column
    Do While at > 0 And CStr(rows(row)(at)) = ""
      at = at - 1
    Loop
    letters = Len(CStr(rows(row)(at)))
    If letters > 10 Then
      cell = sheet.getCellByPosition(at, row)
      If cell.FormulaResultType2 <> com.sun.star.sheet.FormulaResult.VALUE And Not cell.IsTextWrapped And Not cell.IsMerged Then
        edge = Larger(edge, cell.Position.X + letters * cell.CharHeight * ${LETTER_WIDTH})
      End If
    End If
  Next
  If edge <= RightEdge(sheet, column) Then Exit Sub
  Do While RightEdge(sheet, column) < edge
    column = column + 1
  Loop
  ' A narrow column that isn't empty ends the page. The text would end before it.
  sheet.Columns.getByIndex(column + 1).Width = 10
  sheet.getCellByPosition(column + 1, 0).String = " "
End Sub

Function PrintedWidth(sheet)
  cursor = sheet.createCursor()
  cursor.gotoEndOfUsedArea(False)
  last = cursor.RangeAddress.EndColumn
  PrintedWidth = 0
  For Each area In sheet.getPrintAreas()
    ' Some programs name whole rows.
    edge = RightEdge(sheet, IIf(area.EndColumn < last, area.EndColumn, last))
    PrintedWidth = Larger(PrintedWidth, edge - LeftEdge(sheet, area.StartColumn))
  Next
  If PrintedWidth > 0 Then Exit Function
  PrintedWidth = RightEdge(sheet, last)
  For Each drawing In sheet.DrawPage
    PrintedWidth = Larger(PrintedWidth, drawing.Position.X + drawing.Size.Width)
  Next
End Function

Function LeftEdge(sheet, column)
  LeftEdge = sheet.getCellByPosition(column, 0).Position.X
End Function

Function RightEdge(sheet, column)
  RightEdge = LeftEdge(sheet, column) + sheet.getCellByPosition(column, 0).Size.Width
End Function

Function Larger(one, other)
  Larger = IIf(one > other, one, other)
End Function

Function Setting(key, content)
  Dim pair As New com.sun.star.beans.PropertyValue
  pair.Name = key
  pair.Value = content
  Setting = pair
End Function
]]></script:module>`,
});
