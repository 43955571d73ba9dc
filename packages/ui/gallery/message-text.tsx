/*
 * Feeds fixed Markdown through MessageText and one HTML page through ChatVisual. A single scope
 * around all specimens supplies the agents, skills and link handlers that the texts rely on, so
 * ids in the samples and in the scope have to agree. The samples are plain strings; backticks and
 * backslashes in them are escaped for the template literal and reach the renderer single.
 */
import { chatVisualDocument } from '@tevu/contracts/chat-visual-document';
import { MessageScopeProvider } from '@tevu/ui/features/message-text/message-scope.tsx';
import { MessageText } from '@tevu/ui/features/message-text/message-text.tsx';
import { ChatVisual } from '@tevu/ui/features/message-text/visuals/chat-visual.tsx';
import { Specimen } from './frame/specimen.tsx';

/**
 * Stops in the middle of a sentence on purpose, since it is drawn with streaming set, as an answer
 * looks before its last words arrive.
 */
const answer = `Done on a branch. It now reads 500 invoices at a time:

\`\`\`ts
for (const batch of chunk(invoices, 500)) {
  const items = await lineItems.forInvoices(batch)
  await writer.append(batch, items)
}
\`\`\`

| Run | Queries | Time | Memory |
|:--|--:|--:|--:|
| Last night | 18,241 | 41 min | 310 MB |
| This branch | 38 | 1 min 52 s | 342 MB |

- All 18,240 files match the old output byte for byte.
- Memory rises a little, because a whole batch`;

/**
 * One sample for as many kinds of Markdown as possible. Faye is mentioned by bare name, Otto and
 * the skill by id, so both ways of writing a mention are covered. The tag in the last line should
 * show as letters, not as bold text.
 */
const everything = `# What changed

## In short

The export is **38 queries** instead of *18,241*, and ~~41~~ 2 minutes. See [the notes](https://example.com/notes), \`src/export/nightly.ts:41\` and \`batchSize\`.

1. Read the invoices
2. Fetch their items
   - in batches of 500
   - with one connection
3. Write the file

- [x] Test with last night’s data
- [ ] Tell @Faye, @[Otto](agent:otto) and @[Release notes](skill:notes)

> The log names one query again and again.
>
> It is the same for every invoice.

### Why it is so much faster

With $n$ invoices and a batch of $b$, the database answers

$$
q(n) = 2 + \\left\\lceil \\frac{n}{b} \\right\\rceil
$$

queries instead of $n + 1$.

| | Before | After | Safe |
|:--|:-:|:-:|:-:|
| Fast | ✗ | ✓ | ✓ |
| Same output | ✓ | ✓ | ✓ |

---

![The chart](https://charts.example.com/q3.png)

<b>Markup</b> is text.`;

/**
 * Two diagrams, a page and a shell script with a path after its language. The second diagram ends
 * on an arrow without a target, which shows what a reader gets when the source cannot be drawn.
 */
const previews = `\`\`\`mermaid
flowchart LR
  A[Nightly export] --> B{In batches?}
  B -- yes --> C[38 queries]
  B -- no --> D[18,241 queries]
\`\`\`

\`\`\`html
<h1>Export</h1>
<p>A page that cannot run anything. <a href="https://example.com">A link</a></p>
<script>document.body.textContent = 'This must not run'</script>
\`\`\`

\`\`\`sh src/deploy.sh
export TOKEN=[redacted]   # taken out
npm run export -- --last-night
\`\`\`

\`\`\`mermaid
flowchart LR
  A -->
\`\`\``;

/**
 * The colours come from variables that this fragment does not define, so it depends on the
 * document that chatVisualDocument builds around it.
 */
const chart = `<style>
  figure { margin: 0; display: grid; gap: 8px; color: var(--text) }
  i { display: block; height: 20px; border-radius: 4px; background: var(--accent) }
</style>
<figure>Queries of a night<i style="width:90%"></i><i style="width:4%"></i><a href="https://example.com">How it was measured</a></figure>`;

/**
 * The numbers match the marks [1] and [2] in the sentence that uses them. Only the second names a
 * host, so both forms are seen.
 */
const sources = [
  { number: 1, label: 'Batching reads', url: 'https://example.com/batching' },
  { number: 2, label: 'The planner', url: 'https://docs.example.org/planner', host: 'Example docs' },
];

/**
 * The ids otto and notes are the ones that the mentions in the long sample point to. The handlers
 * do nothing, so a click on a link, file or agent leaves the gallery where it is.
 */
const scope = {
  agents: [
    { id: 'otto', name: 'Otto' },
    { id: 'faye', name: 'Faye' },
  ],
  skills: [{ skillId: 'notes', name: 'Release notes', state: 'installed' }],
  onOpenLink: () => {},
  onOpenFile: () => {},
  onSelectAgent: () => {},
};

/**
 * The chart is percent-encoded for its data URL, because it holds percent signs of its own, as in
 * width:90%, which would otherwise be read as escapes.
 */
export default () => (
  <MessageScopeProvider value={scope}>
    <Specimen title="An answer that is being written">
      <div style={{ '--agent-color': '#c29bf7' }}>
        <MessageText text={answer} streaming />
      </div>
    </Specimen>
    <Specimen title="Whatever words can be">
      <MessageText text={everything} />
    </Specimen>
    <Specimen title="A page that an agent wrote, and sources">
      <ChatVisual
        src={`data:text/html,${encodeURIComponent(chatVisualDocument(chart))}`}
        title="Queries of a night"
        height={240}
      />
      <MessageText text="One query reads many rows [1], and the planner knows it [2]." citations={sources} />
    </Specimen>
    <Specimen title="What can be drawn from code">
      <MessageText text={previews} />
    </Specimen>
  </MessageScopeProvider>
);
