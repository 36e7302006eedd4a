# Stops the local services, and gives the start script's process a moment to follow them.
param([int]$ServiceHostProcessId = 0)

Set-Location -LiteralPath (Split-Path -Parent $PSScriptRoot)
$node = if ($env:QUORVEL_NODE) { $env:QUORVEL_NODE } else { 'node' }
$supervisor = if ($env:QUORVEL_SUPERVISOR) { $env:QUORVEL_SUPERVISOR } else { '.build\service-host\main.js' }

& $node $supervisor '--mode' 'stop' '--project-root' '.' '--owner-pid' $PID
$outcome = $LASTEXITCODE
if ($ServiceHostProcessId -gt 0) {
  Wait-Process -Id $ServiceHostProcessId -Timeout 2 -ErrorAction SilentlyContinue
}
exit $outcome
