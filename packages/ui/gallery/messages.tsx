/*
 * Draws whole messages as a chat shows them: a conversation with an answer still streaming, then
 * quotes, pictures, files and a generated image. Small builders fill in the required fields and
 * let each example state only what is special about it. The messages sit in a Column, those of the
 * agent usually through FromAgent, and the scope around them supplies handlers that do nothing.
 */
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { type BodyMessage, MessageBody, type QuotedMessage } from '@tevu/ui/features/message-text/message-body.tsx';
import { MessageScopeProvider } from '@tevu/ui/features/message-text/message-scope.tsx';
import type { JSX } from 'solid-js';
import { Specimen } from './frame/specimen.tsx';

/**
 * The name doubles as id, so files within one message need different names. Whatever is in more is
 * spread last and wins over the defaults, which is how picture turns a plain file into an image
 * with a preview.
 */
const file = (name: string, size: number, mimeType: string, more: Partial<AttachmentSummary> = {}): AttachmentSummary => ({
  id: name,
  name,
  size,
  kind: 'file',
  mimeType,
  previewKind: 'none',
  previewUrl: null,
  ...more,
});

/**
 * Makes a gradient as an SVG data URL, so pictures of any proportion need no files or network. The
 * encoding is needed because the colours start with a hash sign, which would end the data and
 * begin a fragment.
 */
const drawing = (colors: readonly [string, string], width: number, height: number): string =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="${colors[0]}"/><stop offset="1" stop-color="${colors[1]}"/></linearGradient></defs><rect width="100%" height="100%" fill="url(#g)"/></svg>`,
  )}`;
/**
 * Size and type are fixed for show: every picture claims 184,000 bytes of PNG, whatever its
 * dimensions, while its preview is the SVG.
 */
const picture = (name: string, colors: readonly [string, string], width: number, height: number): AttachmentSummary =>
  file(name, 184_000, 'image/png', { kind: 'image', previewKind: 'image', previewUrl: drawing(colors, width, height) });

/**
 * Landscape, portrait, square and very wide, so a grid of four has to cope with unequal
 * proportions. The first also stands alone twice, and its 1200 by 800 fits the 3:2 of the
 * generated image.
 */
const pictures = [
  picture('Harbour.png', ['#355c7d', '#f67280'], 1200, 800),
  picture('Tower.png', ['#11998e', '#38ef7d'], 700, 1000),
  picture('Square.png', ['#8e54e9', '#4776e6'], 800, 800),
  picture('Wide.png', ['#f7971e', '#ffd200'], 1600, 700),
];

/**
 * The id is the first 20 characters of the body, so this message about the schema gets "Do that,
 * but leave t". Bodies with the same opening share an id unless more sets another one.
 */
const message = (author: BodyMessage['author'], body: string, more: Partial<BodyMessage> = {}): BodyMessage => ({
  id: body.slice(0, 20),
  author,
  body,
  ...more,
});

/**
 * Kept as a constant because it is used twice: as the first message of the chat and as the message
 * quoted in the second specimen.
 */
const exportLog = message('you', 'The invoice export took 41 minutes last night. Find out why.', {
  attachments: [file('export-0314.log', 84_000, 'text/plain'), file('invoices-march.csv', 1_240_000, 'text/csv')],
});

/**
 * Breaks off in mid-sentence because it is shown as still streaming.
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
 * Opening links and files, previewing and acting on attachments all come here and end without
 * effect.
 */
const scope = {
  onOpenLink: () => {},
  onOpenFile: () => {},
  onAttachmentAction: () => {},
  onPreviewAttachment: () => {},
};

/**
 * The minimum of 0 lets the grid column become narrower than its content, so a wide table or code
 * line cannot stretch the column. The agent colour is set here once and inherited by all messages
 * inside.
 */
const Column = (props: { children: JSX.Element }) => (
  <div
    style={{
      display: 'grid',
      'grid-template-columns': 'minmax(0, 1fr)',
      gap: '24px',
      'max-width': '760px',
      '--agent-color': '#c29bf7',
    }}
  >
    {props.children}
  </div>
);
/**
 * Indents an agent's message by 48px, which sets it apart from the user's. Without a quote the
 * prop is simply undefined.
 */
const FromAgent = (props: { message: BodyMessage; quoted?: QuotedMessage }) => (
  <div style={{ 'padding-left': '48px' }}>
    <MessageBody message={props.message} quoted={props.quoted} />
  </div>
);

/**
 * The quotes cover a message that can still be opened and one that is unavailable and has only an
 * author name. Two messages have no text at all and consist of their attachments. The recording
 * has a data URL without any sound in it, so its player appears but nothing is fetched.
 */
export default () => (
  <MessageScopeProvider value={scope}>
    <Specimen title="A chat">
      <Column>
        <MessageBody message={exportLog} />
        <FromAgent
          message={message(
            'agent',
            'The export asks the database for line items once per invoice. Last night that was 18,240 queries, and they took 39 of the 41 minutes.\n\nI can read them in batches instead. The files stay as they are.',
          )}
        />
        <MessageBody message={message('you', 'Do that, but leave the schema alone.')} />
        <FromAgent message={message('agent', answer, { streaming: true })} />
      </Column>
    </Specimen>
    <Specimen title="Answers to a message, pictures and files">
      <Column>
        <FromAgent
          quoted={{ authorName: 'You', message: exportLog, onOpen: () => {} }}
          message={message('agent', 'It asks for every invoice on its own.')}
        />
        <FromAgent quoted={{ authorName: 'Otto', state: 'unavailable' }} message={message('agent', 'As I said.')} />
        <FromAgent message={message('agent', 'Four places for the summer party:', { attachments: pictures })} />
        <MessageBody message={message('you', '', { attachments: pictures.slice(0, 1) })} />
        <FromAgent
          message={message('agent', 'The recording, and what I made of it:', {
            attachments: [
              file('Standup.mp3', 4_100_000, 'audio/mpeg', { previewUrl: 'data:audio/mpeg,' }),
              file('A summary with quite a long name, as people give them.pdf', 92_000, 'application/pdf', {
                previewKind: 'pdf',
              }),
              file('release.zip', 18_400_000, 'application/zip'),
            ],
          })}
        />
        <FromAgent
          message={message('agent', '', {
            streaming: false,
            imageGeneration: { prompt: 'A quiet harbour at dawn', resolution: null, aspectRatio: '3:2', error: null },
            attachments: pictures.slice(0, 1),
          })}
        />
      </Column>
    </Specimen>
  </MessageScopeProvider>
);
