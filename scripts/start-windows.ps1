# Runs the supervisor of the local services. -Quick skips the build.
param([switch]$Quick)

Set-Location -LiteralPath (Split-Path -Parent $PSScriptRoot)
$node = if ($env:QUORVEL_NODE) { $env:QUORVEL_NODE } else { 'node' }
$supervisor = if ($env:QUORVEL_SUPERVISOR) { $env:QUORVEL_SUPERVISOR } else { '.build\service-host\main.js' }

if (-not $Quick) {
  & $node 'scripts\prepare.mjs'
  if ($LASTEXITCODE -ne 0) { exit $LASTEXITCODE }
}
& $node $supervisor '--mode' 'serve' '--project-root' '.'
exit $LASTEXITCODE
