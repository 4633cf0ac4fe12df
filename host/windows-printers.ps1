# Without a printer: the names of those that are installed at USB plugs and stand ready, in Base64.
# With one: hands it the file as it is. Ends with 3 where the printer is off, with 4 where it did not take all of it.
param([string]$Printer, [string]$File)
$ErrorActionPreference = 'Stop'

# Others only make files, as most of those on an office machine do. Two makers name the ports of a USB plug in their own way.
$ready = @(Get-WmiObject Win32_Printer | Where-Object { -not $_.WorkOffline -and $_.PortName -match 'USB|DOT4|ESDPRT' } | ForEach-Object { $_.Name })
if (-not $Printer) {
  [Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($ready -join "`n"))
  exit 0
}
if ($ready -notcontains $Printer) { exit 3 }

Add-Type -TypeDefinition @'
using System;
using System.ComponentModel;
using System.Runtime.InteropServices;
using System.Threading;

public static class Spooler
{
    [StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)]
    struct Document { public string Name; public string File; public string Kind; }

    [DllImport("winspool.drv", CharSet = CharSet.Unicode, SetLastError = true)] static extern bool OpenPrinter(string name, out IntPtr printer, IntPtr defaults);
    [DllImport("winspool.drv", CharSet = CharSet.Unicode, SetLastError = true)] static extern int StartDocPrinter(IntPtr printer, int level, ref Document document);
    [DllImport("winspool.drv", SetLastError = true)] static extern bool StartPagePrinter(IntPtr printer);
    [DllImport("winspool.drv", SetLastError = true)] static extern bool WritePrinter(IntPtr printer, byte[] bytes, int length, out int written);
    [DllImport("winspool.drv", SetLastError = true)] static extern bool EndPagePrinter(IntPtr printer);
    [DllImport("winspool.drv", SetLastError = true)] static extern bool EndDocPrinter(IntPtr printer);
    [DllImport("winspool.drv", SetLastError = true)] static extern bool ClosePrinter(IntPtr printer);
    [DllImport("winspool.drv", CharSet = CharSet.Unicode, SetLastError = true)] static extern bool GetJob(IntPtr printer, int job, int level, IntPtr information, int size, out int needed);
    [DllImport("winspool.drv", CharSet = CharSet.Unicode, SetLastError = true)] static extern bool SetJob(IntPtr printer, int job, int level, IntPtr information, int command);

    const int PrintedOrComplete = 0x1080;
    const int Delete = 5;

    /* False where the printer stopped taking it: the rest is withdrawn, so that it isn't printed later. */
    public static bool Print(string name, byte[] bytes)
    {
        IntPtr printer;
        Check(OpenPrinter(name, out printer, IntPtr.Zero));
        try
        {
            Document document = new Document { Name = "till", File = null, Kind = "RAW" };
            int job = StartDocPrinter(printer, 1, ref document);
            Check(job != 0);
            int written;
            Check(StartPagePrinter(printer));
            Check(WritePrinter(printer, bytes, bytes.Length, out written) && written == bytes.Length);
            Check(EndPagePrinter(printer));
            Check(EndDocPrinter(printer));
            DateTime end = DateTime.UtcNow.AddSeconds(10 + bytes.Length / 10000);
            while (IsWaiting(printer, job))
            {
                if (DateTime.UtcNow > end)
                {
                    SetJob(printer, job, 0, IntPtr.Zero, Delete);
                    return false;
                }
                Thread.Sleep(50);
            }
            return true;
        }
        finally
        {
            ClosePrinter(printer);
        }
    }

    static bool IsWaiting(IntPtr printer, int job)
    {
        const int size = 65536;
        IntPtr information = Marshal.AllocHGlobal(size);
        try
        {
            int needed;
            /* The state follows the job's number and six texts. */
            return GetJob(printer, job, 1, information, size, out needed) && (Marshal.ReadInt32(information, 7 * IntPtr.Size) & PrintedOrComplete) == 0;
        }
        finally
        {
            Marshal.FreeHGlobal(information);
        }
    }

    static void Check(bool isDone)
    {
        if (!isDone) throw new Win32Exception(Marshal.GetLastWin32Error());
    }
}
'@
if (-not [Spooler]::Print($Printer, [IO.File]::ReadAllBytes($File))) { exit 4 }
exit 0
