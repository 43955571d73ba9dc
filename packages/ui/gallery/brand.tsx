/*
 * Shows the product's mark, the app logo in its variants and the provider logos on one gallery
 * page, so that sizes and looks can be compared by eye. The page keeps no state.
 */
import { AppLogo } from '@tevu/brand/app-logo.tsx';
import { ProductMark } from '@tevu/brand/product-mark.tsx';
import { ProviderLogo } from '@tevu/brand/provider-logo.tsx';
import { For } from 'solid-js';
import { Row, Specimen } from './frame/specimen.tsx';

/**
 * Read once per size for the logos and once more for the row of names, so both follow the same
 * order. An id added here shows up in all three sizes and in the names without further changes.
 */
const providers = [
  'codex',
  'claude',
  'grok',
  'cursor',
  'cline',
  'pi',
  'opencode',
  'openrouter',
  'lmstudio',
  'antigravity',
  'muse',
  'inception',
  'deepseek',
  'acp',
  'unknown',
];

export default () => (
  <>
    <Specimen title="The mark">
      <Row>
        <For each={[64, 32, 20, 16]}>{(size) => <ProductMark width={size} height={size} />}</For>
        <ProductMark width={32} height={32} plain />
      </Row>
    </Specimen>
    <Specimen title="The logo of each build">
      <Row>
        <AppLogo animation="blink" interactive />
        <AppLogo variant="preview" />
        <AppLogo variant="dev" />
      </Row>
    </Specimen>
    <Specimen title="Providers" wide>
      <For each={[16, 24, 48]}>
        {(size) => (
          <Row>
            <For each={providers}>
              {(provider) => <ProviderLogo provider={provider} style={{ width: `${size}px`, height: `${size}px` }} />}
            </For>
          </Row>
        )}
      </For>
      <Row>
        <For each={providers}>{(provider) => <span>{provider}</span>}</For>
      </Row>
    </Specimen>
  </>
);
