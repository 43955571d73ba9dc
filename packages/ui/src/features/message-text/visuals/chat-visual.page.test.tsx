import { chatVisualDocument } from '@tevu/contracts/chat-visual-document';
import { render } from 'solid-js/web';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { MessageScopeProvider } from '../message-scope.tsx';
import { ChatVisual } from './chat-visual.tsx';

/** Asks for everything at once, and again with each press of its button. It grows when it has all answers. */
const source = `<button>Ask</button><script>
  let height = 0;
  const ask = async () => {
    await Promise.all([tevu.compose('words'), tevu.setDisplayMode('fullscreen'), tevu.setContext('more'), tevu.openLink('https://a.example')]);
    document.body.style.height = (height += 100) + 'px';
  };
  document.querySelector('button').addEventListener('click', ask);
  ask();
</script>`;

test('what an agent’s page asks for happens after a press in it, once for each press', async () => {
  const scope = { onComposeMessage: vi.fn(), onOpenLink: vi.fn() };
  const end = render(
    () => (
      <MessageScopeProvider value={scope}>
        <ChatVisual src={`data:text/html,${encodeURIComponent(chatVisualDocument(source))}`} title="Chart" height={300} />
      </MessageScopeProvider>
    ),
    document.body,
  );
  const answered = (height: number) => vi.waitFor(() => expect(document.querySelector('iframe')?.clientHeight).toBe(height));
  await answered(124);
  const acted = () => [scope.onComposeMessage, scope.onOpenLink].flatMap(({ mock }) => mock.calls);
  expect(acted()).toEqual([]);
  expect(document.querySelector('dialog:modal')).toBeNull();

  await page.frameLocator(page.getByTitle('Chart')).getByRole('button').click();
  await answered(224);
  // The words take the press: nothing is left for the others.
  expect(acted()).toEqual([['words']]);
  expect(document.querySelector('dialog:modal')).toBeNull();
  end();
});
