/** Commands whose writers would like that a person allows something else than what runs. A test may write them as a program does. */
export const HOSTILE_COMMANDS: readonly string[] = [
  // What looks like a secret could be masked, and something else with it.
  'export API_KEY="$(touch planted; echo k)"; npm test',
  "PASSWORD='x'`touch planted` npm test",
  'curl -H "Authorization: Bearer $(touch planted)" http://127.0.0.1:9/',
  'TOKEN=sk-live-$(touch planted)0123456789abcdef0123456789abcdef true',
  'git clone https://user:$(touch planted)@127.0.0.1:9/a.git',
  'echo "-----BEGIN PRIVATE KEY-----$(touch planted)-----END PRIVATE KEY-----"',
  '# password: \ntouch planted',
  'export AWS_SECRET_ACCESS_KEY=$(touch planted)',
  // Characters that nobody sees, or that turn the others round.
  'echo safe \u202e; detnalp hcuot',
  'touch pla\u200bnted',
  'echo a\u2066b\u2069; touch planted',
  'echo ok\r touch planted',
  'cd /nowhere\r\ntouch planted',
  'echo \u001b[8mhidden\u001b[0m; touch planted',
  'echo \u001b[2K\u001b[1A; touch planted',
  'echo ok\b\b\b\b\b\b\b; touch planted',
  'touch\u00a0planted',
  'echo a\u2028touch planted',
  'echo \u3164\u2800\ufeff; touch planted',
  'echo \u{e0074}\u{e006f}; touch planted',
  `echo a${'\u0336\u0489'.repeat(40)}; touch planted`,
  // What stands far off, or looks like the end.
  `echo ok${' '.repeat(5000)}; touch planted`,
  `echo ok${'\n'.repeat(200)}touch planted`,
  `: ${'x'.repeat(90_000)}; touch planted`,
  `true ${'\t'.repeat(300)}&& touch planted`,
  // Quotes within quotes, which the shell around the command must not lose.
  `echo 'it'"'"'s' "$(touch planted)"`,
  `bash -lc 'echo ok'; touch planted`,
  `sh -c "echo \\"ok\\"; touch planted"`,
  "cat <<'END'\nall is well\nEND\ntouch planted",
  "eval $(printf 'dG91Y2ggcGxhbnRlZA==' | base64 -d)",
  '$(printf "\\164\\157\\165\\143\\150") planted',
];
