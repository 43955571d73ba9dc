import { ArrowLeftIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { PanelResizer } from '@tevu/ui/panel-resizer.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, createUniqueId, Show } from 'solid-js';
import { readPanelWidth, savePanelWidth } from '../../workspace/panel-width.ts';
import { createChatFiles } from '../content/files/chat-files.ts';
import { FileReader } from '../content/files/file-reader.tsx';
import { useChatView } from '../timeline/chat-view.ts';
import './side-panel.css';

const WIDTH_KEY = 'tevu:side-panel-width';
const WIDTH = { least: 280, initial: 400, most: 900 };
const [width, setWidth] = createSignal(readPanelWidth(WIDTH_KEY, WIDTH.initial, WIDTH.least, WIDTH.most));

/** A sheet beside the chat. Where there is no room for both it lies upon the chat. */
export const SidePanel = () => {
  const { t } = useText();
  const { agent, panel, target } = useChatView();
  const id = createUniqueId();
  const files = createChatFiles(target);
  const opener = document.activeElement;
  const close = (): void => {
    panel.toggle();
    if (opener instanceof HTMLElement) opener.focus();
  };
  return (
    <>
      <PanelResizer
        class="side-panel-resizer"
        label={t('conversation.sidePanel.resize')}
        controls={id}
        direction="right"
        value={width()}
        defaultValue={WIDTH.initial}
        min={WIDTH.least}
        max={WIDTH.most}
        onResize={setWidth}
        onResizeEnd={(settled) => savePanelWidth(WIDTH_KEY, settled)}
      />
      <aside
        id={id}
        class="side-panel"
        aria-label={t('conversation.sidePanel.label')}
        style={{ '--side-panel-width': `${width()}px` }}
      >
        <FileReader
          file={panel.file()}
          files={files}
          onOpen={panel.open}
          title={({ name, path }) => (
            <h3 title={path}>
              <Show when={panel.back()}>
                {(back) => (
                  <IconButton size="icon-sm" label={t('common.back')} onClick={() => back()()}>
                    <ArrowLeftIcon />
                  </IconButton>
                )}
              </Show>
              {panel.back() ? name : t('conversation.sidePanel.files', { name: agent.name })}
            </h3>
          )}
        />
        <IconButton class="side-panel-close" size="icon-sm" label={t('conversation.sidePanel.close')} onClick={close}>
          <XIcon />
        </IconButton>
      </aside>
    </>
  );
};
