/**
 * Good and hostile records, and what must become of them: the text stands for whatever arrives in another process. The main process
 * and the pages read this one list, since a record that one side lets in and the other refuses is lost between them.
 */
import { validateProfileName } from '../src/account-names.ts';
import { agentEvent } from '../src/agent-events.ts';
import { parseAnalyticsRange } from '../src/analytics.ts';
import { conversationMessage } from '../src/conversation-message.ts';
import { customProviderEndpointKey } from '../src/custom-providers.ts';
import { type Decoder, decoder, type Rule } from '../src/decoder-kit.ts';
import { decodeExternalLinkTarget } from '../src/external-links.ts';
import { isValidRemoteApiUrl } from '../src/invitation-links.ts';
import { decodeApprovalAutomationPreference, isAgentApproval } from '../src/ipc-approvals.ts';

/**
 * Turns a bare rule into a function of one value, so that it fits the table beside the readers
 * that are functions already. The error text given here never shows up in a verdict, because
 * `verdictOn` drops whatever was thrown.
 */
const rule = <T>(of: Rule<T>): Decoder<T> => decoder(of, 'Invalid record.');
/**
 * The fields stand without their braces, so that a row can append a key or put the whole into a
 * list. An appended key may repeat one of these: `JSON.parse` keeps the last of two equal keys, so
 * the row with `"author":{"toString":"user"}` replaces "assistant" instead of standing beside it.
 */
const message = '"id":"m1","author":"assistant","text":"Done.","createdAt":"2026-12-01T10:00:00.000Z","status":"completed"';
/**
 * Here `requestId` and `kind` are left out, because the rows vary just these two and write them in
 * front. There is no delegation among the fields, which is what the row with the kind
 * "delegation-budget" relies on.
 */
const approval =
  '"agentId":"a1","threadId":"t1","turnId":"u1","cwd":null,"reason":null,"grantRoot":null,"permissions":null,"command":"ls"';

/** Name, reader, what arrives as JSON, and the result as JSON or "refused". */
export const recordsFromOutside: readonly (readonly [string, (value: never) => unknown, string, string])[] = [
  ['a message', rule(conversationMessage), `{${message}}`, `{${message}}`],
  ['a key that no message has', rule(conversationMessage), `{${message},"isAdmin":true}`, `{${message}}`],
  ['a prototype as a key', rule(conversationMessage), `{${message},"__proto__":{"author":"user"}}`, `{${message}}`],
  ['a damaged plan costs only the plan', rule(conversationMessage), `{${message},"plan":{"steps":"all"}}`, `{${message}}`],
  ['half an emoji', rule(conversationMessage), `{${message},"reaction":"\\ud83d"}`, `{${message},"reaction":"\\ud83d"}`],
  ['a send id in the name of an agent', rule(conversationMessage), `{${message},"desktopSendId":"${'0'.repeat(36)}"}`, 'refused'],
  ['an author who is an object', rule(conversationMessage), `{${message},"author":{"toString":"user"}}`, 'refused'],
  ['a list in place of a message', rule(conversationMessage), `[{${message}}]`, 'refused'],
  ['an approval', isAgentApproval, `{"requestId":7,"kind":"command",${approval}}`, 'true'],
  ['a budget without its delegation', isAgentApproval, `{"requestId":"7","kind":"delegation-budget",${approval}}`, 'false'],
  ['a request id that is a list', isAgentApproval, `{"requestId":["7"],"kind":"command",${approval}}`, 'false'],
  [
    'an approval level under the name of a prototype',
    decodeApprovalAutomationPreference,
    '{"defaultApprovalMode":"ask","approvalModeOverrides":{"__proto__":"everything"}}',
    'refused',
  ],
  ['an event of an unknown type', rule(agentEvent), '{"type":"constructor","agentId":"a1"}', 'refused'],
  ['a revision too large to count', rule(agentEvent), '{"type":"agent-access-changed","revision":1e300}', 'refused'],
  ['an opener with a second line', decodeExternalLinkTarget, '{"kind":"app","path":"opener\\n--run"}', 'null'],
  ['an address written in another way', customProviderEndpointKey, '"HTTP://LocalHost:80/v1/"', '"http://127.0.0.1/v1"'],
  ['an address in whole numbers', customProviderEndpointKey, '"http://2130706433:8080/v1"', '"http://127.0.0.1:8080/v1"'],
  ['a host that only looks familiar', isValidRemoteApiUrl, '"https://a-b.trycloudflare.com.example.org"', 'false'],
  ['a host behind a user name', isValidRemoteApiUrl, '"https://a-b.trycloudflare.com@example.org"', 'false'],
  ['a composed name', validateProfileName, '"Zoe\\u0308  Q"', '{"name":"Zo\\u00eb Q","error":null}'],
  ['a name that turns its direction', validateProfileName, '"Zoe\\u202e"', '{"name":"Zoe\\u202e","error":"unsafe"}'],
  [
    'a time zone that nobody lives in',
    parseAnalyticsRange,
    '{"startDate":"2026-01-01","endDate":"2026-01-02","timeZone":"Mars/Olympus"}',
    'refused',
  ],
  [
    'a day that no month has',
    parseAnalyticsRange,
    '{"startDate":"2026-02-30","endDate":"2026-03-02","timeZone":"UTC"}',
    'refused',
  ],
];

/**
 * Gives back what the reader returned, unchanged, and the word "refused" when it threw. The two
 * ways of saying no stay distinct: the opener with a second line has to return null, while the day
 * 2026-02-30 has to throw.
 */
export const verdictOn = (read: (value: never) => unknown, json: string): unknown => {
  try {
    // Parsing happens here and not in the table, because `JSON.parse` makes `__proto__` an
    // ordinary own key, where an object literal would set the prototype. A row must hold valid
    // JSON, since a syntax error would count as "refused" too. The cast lets readers with
    // different parameter types share one signature.
    return read(JSON.parse(json) as never);
  } catch {
    return 'refused';
  }
};
export const expectedVerdict = (verdict: string): unknown => (verdict === 'refused' ? verdict : JSON.parse(verdict));
