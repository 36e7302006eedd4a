/**
 * PowerShell functions that find all running instances of Excel, and save their workbooks. COM only returns a single
 * instance, so the others are found by their windows. These scripts never contain text from outside.
 */

/** The PowerShell of Windows compiles C# 5. */
const enumerationType = (name: string) => `using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using System.Text;

public static class ${name} {
  public class Frame {
    public IntPtr Window;
    public int Process;
  }

  delegate bool Visitor(IntPtr window, IntPtr parameter);

  [DllImport("user32.dll")]
  static extern bool EnumWindows(Visitor visitor, IntPtr parameter);
  [DllImport("user32.dll", CharSet = CharSet.Unicode)]
  static extern int GetClassName(IntPtr window, StringBuilder name, int capacity);
  [DllImport("user32.dll")]
  static extern uint GetWindowThreadProcessId(IntPtr window, out int process);
  [DllImport("user32.dll", CharSet = CharSet.Unicode)]
  static extern IntPtr FindWindowEx(IntPtr parent, IntPtr after, string className, string title);
  [DllImport("oleacc.dll")]
  static extern int AccessibleObjectFromWindow(IntPtr window, uint part, ref Guid wanted,
    [MarshalAs(UnmanagedType.IUnknown)] out object found);

  public static Frame[] Frames() {
    var frames = new List<Frame>();
    EnumWindows(delegate(IntPtr window, IntPtr parameter) {
      var name = new StringBuilder(16);
      GetClassName(window, name, name.Capacity);
      if (name.ToString() == "XLMAIN") {
        int process;
        GetWindowThreadProcessId(window, out process);
        frames.Add(new Frame { Window = window, Process = process });
      }
      return true;
    }, IntPtr.Zero);
    return frames.ToArray();
  }

  /// Zero for a frame without a workbook.
  public static IntPtr WorkbookPane(IntPtr frame) {
    var desk = FindWindowEx(frame, IntPtr.Zero, "XLDESK", null);
    return desk == IntPtr.Zero ? desk : FindWindowEx(desk, IntPtr.Zero, "EXCEL7", null);
  }

  /// Excel's own object for a pane: its OBJID_NATIVEOM as an IDispatch.
  public static object NativeObject(IntPtr pane) {
    var dispatch = new Guid("00020400-0000-0000-C000-000000000046");
    object found;
    return AccessibleObjectFromWindow(pane, 0xFFFFFFF0, ref dispatch, out found) == 0 ? found : null;
  }
}`;

/**
 * `Use-LumaroExcels` runs a block with each Excel's application object and process id, and tells of every process with a
 * frame whether it was "reached", "unreachable" (busy, or blocked by a dialog), or "empty": it has no workbook.
 */
export const reachingScript = (typeName: string) => `
try { [Console]::OutputEncoding = [Text.Encoding]::UTF8 } catch { }
$ErrorActionPreference = 'Continue'
if (-not ('${typeName}' -as [type])) {
  try {
    Add-Type -ErrorAction Stop -TypeDefinition @'
${enumerationType(typeName)}
'@
  } catch { }
}
$canEnumerate = $null -ne ('${typeName}' -as [type])

function Clear-LumaroObject($object) {
  if ($null -ne $object) { try { [void][Runtime.InteropServices.Marshal]::ReleaseComObject($object) } catch { } }
}

function Use-LumaroExcels($block) {
  foreach ($group in @([${typeName}]::Frames() | Group-Object -Property Process)) {
    $id = [int]$group.Name
    $state = 'empty'
    foreach ($frame in $group.Group) {
      $pane = [${typeName}]::WorkbookPane($frame.Window)
      if ($pane -eq [IntPtr]::Zero) { continue }
      $state = 'unreachable'
      $window = $null
      $excel = $null
      try {
        $window = [${typeName}]::NativeObject($pane)
        $excel = $window.Application
        if ($null -ne $excel) {
          $null = & $block $excel $id
          $state = 'reached'
        }
      } catch { } finally {
        Clear-LumaroObject $excel
        Clear-LumaroObject $window
      }
      if ($state -eq 'reached') { break }
    }
    [pscustomobject]@{ Process = $id; State = $state }
  }
}
`;

/**
 * A routine that saves an instance's workbooks, adds what can be opened again to a list, and answers how many failed.
 *
 * Excel's alerts are on for it, so that none of its questions is answered for the person: the routine waits for the answer,
 * or until the program's time is over. They may be off from a quit that was broken off, and would stay so.
 */
export const savingScript = (routineName: string) => `
# One into which nobody has written.
function Test-LumaroExperience($excel, $book) {
  if ($book.Name -notlike 'Lumaro Excel Experience-*.xlsx' -or $book.Sheets.Count -ne 1) { return $false }
  $sheet = $book.Sheets.Item(1)
  return $sheet.Shapes.Count -eq 0 -and $excel.WorksheetFunction.CountA($sheet.Cells) -eq 0
}

# For a workbook that has no file of its own to be saved in.
function Save-LumaroCopy($book) {
  $folder = [IO.Path]::Combine($env:TEMP, 'Lumaro')
  [void][IO.Directory]::CreateDirectory($folder)
  $name = ([string]$book.Name) -replace '[\\\\/:*?"<>|]', '_' -replace '\\.(xl\\w+|csv)$', ''
  if ($name -eq '') { $name = 'Workbook' }
  # The plain format would lose its macros.
  if ($book.HasVBProject) { $extension = '.xlsm'; $format = 52 } else { $extension = '.xlsx'; $format = 51 }
  $path = [IO.Path]::Combine($folder, $name + $extension)
  if ([IO.File]::Exists($path)) {
    $path = [IO.Path]::Combine($folder, $name + '-' + [Guid]::NewGuid().ToString('N').Substring(0, 8) + $extension)
  }
  [void]$book.SaveAs($path, $format)
  if (-not [IO.File]::Exists($path)) { throw 'The workbook was not saved' }
}

function ${routineName}($excel, $paths) {
  $failed = 0
  $excel.DisplayAlerts = $true
  # PowerShell gives nothing, and no error, for a property that Excel refuses to tell.
  $books = $excel.Workbooks
  if ($null -eq $books) { throw 'Excel is busy' }
  foreach ($book in @($books)) {
    try {
      if (Test-LumaroExperience $excel $book) { continue }
      $path = [string]$book.FullName
      $isCloud = $path -like 'http*'
      $isNew = [string]::IsNullOrEmpty($book.Path)
      $isOnDisk = -not $isCloud -and -not $isNew -and [IO.File]::Exists($path)
      # One whose file is gone lives on in Excel alone, changed or not.
      $isGone = -not ($isCloud -or $isNew -or $isOnDisk)
      if ($book.Saved -and -not $isGone) {
        if ($isNew) { continue }
      } elseif ($isOnDisk -and -not $book.ReadOnly) {
        $before = [IO.File]::GetLastWriteTimeUtc($path)
        [void]$book.Save()
        # A macro can call the save off without an error. The task pane, though, may have changed the workbook again.
        if (-not $book.Saved -and [IO.File]::GetLastWriteTimeUtc($path) -eq $before) { throw 'The workbook was not saved' }
      } else {
        Save-LumaroCopy $book
      }
      $paths.Add([string]$book.FullName)
    } catch { $failed++ } finally { Clear-LumaroObject $book }
  }
  return $failed
}
`;
