import { OtpInput, type OtpInputProps } from '@tevu/ui/otp-input.tsx';
import { createSignal } from 'solid-js';
import { Specimen } from './frame/specimen.tsx';

const Code = (props: Partial<OtpInputProps> & { start?: string }) => {
  const [value, setValue] = createSignal(props.start ?? '');
  return <OtpInput label="Code" value={value()} onChange={setValue} {...props} />;
};

export default () => (
  <>
    <Specimen title="Being typed">
      <Code start="47" numeric autofocus />
    </Specimen>
    <Specimen title="Verifying">
      <Code start="471920" status="verifying" />
    </Specimen>
    <Specimen title="Wrong">
      <Code start="471920" status="error" errorMessage="This code is wrong or too old." />
    </Specimen>
    <Specimen title="Right">
      <Code start="471920" status="success" />
    </Specimen>
    <Specimen title="Masked, as wide as its place">
      <div style={{ width: '300px' }}>
        <Code start="4719" masked size="compact" />
      </div>
    </Specimen>
    <Specimen title="Off">
      <Code start="4" length={4} disabled />
    </Specimen>
  </>
);
