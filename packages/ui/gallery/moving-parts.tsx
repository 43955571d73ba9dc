/*
 * Shows two animations driven by attributes and classes that the imported stylesheets act on: a
 * pair of pages that slide and a number whose digits roll. The page not in view is inert, so
 * neither focus nor clicks reach it.
 */
import { Button } from '@tevu/ui/button.tsx';
import '@tevu/ui/digits.css';
import '@tevu/ui/page-slide.css';
import { createSignal, For } from 'solid-js';
import { Row, Specimen } from './frame/specimen.tsx';

export default () => {
  const [page, setPage] = createSignal(1);
  const [number, setNumber] = createSignal(128);
  let digits: HTMLElement | undefined;
  // Order matters. The new digits are in the DOM first, 128 becoming 165, then the class is taken
  // off and put back to start the animation over.
  const count = () => {
    setNumber(number() + 37);
    digits?.classList.remove('is-animating');
    // Reading the box forces a layout; without it the browser would merge removal and addition,
    // and the animation would not restart.
    digits?.getBoundingClientRect();
    digits?.classList.add('is-animating');
  };
  return (
    <>
      <Specimen title="Pages that take turns">
        <div class="tevu-page-slide" data-page={page()}>
          <div class="tevu-page-slide-page" data-page-id="1" inert={page() !== 1}>
            Which invoice is right?
          </div>
          <div class="tevu-page-slide-page" data-page-id="2" inert={page() !== 2}>
            Should it go out today?
          </div>
        </div>
        <Button variant="secondary" onClick={() => setPage(3 - page())}>
          Turn
        </Button>
      </Specimen>
      <Specimen title="A number that rolls">
        <Row>
          <span
            class="t-digit-group"
            ref={(element) => {
              digits = element;
            }}
          >
            <For each={[...String(number())]}>
              {(digit, index) => (
                <span class="t-digit" data-stagger={index() || undefined}>
                  {digit}
                </span>
              )}
            </For>
          </span>
          <Button variant="secondary" onClick={count}>
            Count on
          </Button>
        </Row>
      </Specimen>
    </>
  );
};
