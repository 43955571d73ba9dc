import { ProductMark } from '@tevu/brand/product-mark.tsx';
import { QrCode } from '@tevu/ui/qr-code.tsx';
import { Questionnaire } from '@tevu/ui/questionnaire.tsx';
import { createSignal, For } from 'solid-js';
import { Row, Specimen } from './frame/specimen.tsx';

const answers = [
  { value: 'march-11', text: 'The one from March 11', description: '€ 480.00, matches the order', hint: 'Recommended' },
  { value: 'march-3', text: 'The one from March 3', description: '€ 408.00' },
  { value: 'neither', text: 'Neither, ask Lumen' },
];

const Question = () => {
  const [chosen, setChosen] = createSignal('march-11');
  const [step, setStep] = createSignal(1);
  return (
    <Questionnaire.Root
      current={step()}
      total={2}
      onNext={() => setStep(2)}
      onPrevious={() => setStep(1)}
      style={{
        padding: '12px',
        'border-radius': 'var(--tevu-radius-card)',
        background: 'var(--tevu-bg-surface)',
        'box-shadow': 'inset 0 0 0 1px var(--tevu-border)',
      }}
    >
      <Questionnaire.Progress />
      <Questionnaire.Item active={step() === 1}>
        <Questionnaire.Title>Two invoices from Lumen carry the number 2291. Which one is right?</Questionnaire.Title>
        <Questionnaire.Choices role="radiogroup" aria-label="Answers">
          <For each={answers}>
            {(answer, index) => (
              <Questionnaire.Choice
                name="invoice"
                value={answer.value}
                letter={'ABC'[index()]}
                description={answer.description}
                hint={answer.hint}
                checked={chosen() === answer.value}
                onChange={setChosen}
              >
                {answer.text}
              </Questionnaire.Choice>
            )}
          </For>
        </Questionnaire.Choices>
        <Questionnaire.Error>Choose an answer.</Questionnaire.Error>
      </Questionnaire.Item>
      <Questionnaire.Item active={step() === 2}>
        <Questionnaire.Title>What should Lumen know?</Questionnaire.Title>
        <Questionnaire.Input aria-label="Answer" placeholder="In your own words" />
      </Questionnaire.Item>
      <Questionnaire.Actions>
        <Questionnaire.Previous size="sm" />
        <Questionnaire.Skip size="sm" />
        <Questionnaire.Next size="sm" />
        <Questionnaire.Submit size="sm" />
      </Questionnaire.Actions>
    </Questionnaire.Root>
  );
};

const link = 'https://tevu.example/join/8f1c2a9e-5d3b-4f7a';

export default () => (
  <>
    <Specimen title="A question">
      <Question />
    </Specimen>
    <Specimen title="Codes for a camera">
      <Row>
        <QrCode value={link} label="Link to join" size={160} />
        <QrCode
          value={link}
          label="Link to join"
          size={160}
          mark={{ width: 32, height: 32, content: <ProductMark style={{ width: '24px', height: '24px', color: 'black' }} /> }}
        />
      </Row>
    </Specimen>
  </>
);
