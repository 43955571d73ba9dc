/*
 * Shows the form controls in their sizes, kinds and states, first inside Field, which takes the
 * label, description and error, and then on their own. Nothing here holds state or submits: text
 * controls start from defaultValue and the browser keeps what is typed. The gallery test loads
 * this page in both schemes and fails on serious or critical axe findings, so the examples have to
 * be accessible as well as look right.
 */
import { Checkbox } from '@tevu/ui/checkbox.tsx';
import { ErrorReference } from '@tevu/ui/error-reference.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { NativeSelect } from '@tevu/ui/native-select.tsx';
import { SearchInput } from '@tevu/ui/search-input.tsx';
import { Textarea } from '@tevu/ui/textarea.tsx';
import { For } from 'solid-js';
import { long, Row, Specimen, Stack } from './frame/specimen.tsx';

/**
 * The const assertion keeps the three literals instead of widening them to string. Each one serves
 * as size, accessible name and visible value, so an input says which size it is.
 */
const sizes = ['sm', 'md', 'lg'] as const;

/**
 * Inputs, text areas and selects inside a Field have no aria-label, while those outside one carry
 * their own because no visible label stands beside them. The checkboxes cover the four
 * combinations of checked and disabled. The last specimen puts long German and Russian texts into
 * label, description and placeholder, where a narrow layout would break first.
 */
export default () => (
  <>
    <Specimen title="A form">
      <Stack>
        <Field label="Name">
          <Input defaultValue="Otto" />
        </Field>
        <Field label="Title" description="Stands under the name wherever Otto speaks." required>
          <Input placeholder="Backend engineer" />
        </Field>
        <Field label="Instructions">
          <Textarea defaultValue="Keep the billing service fast and boring. Measure before you change anything, and show the numbers." />
        </Field>
      </Stack>
    </Specimen>
    <Specimen title="When something is wrong">
      <Stack>
        <Field label="Address" error="This address is not reachable. Check the port.">
          <Input defaultValue="http://localhost:99999" />
        </Field>
        <Field label="Instructions" error="Say in a few words what the agent does.">
          <Textarea />
        </Field>
        <div>
          The server did not answer.
          <ErrorReference reference="network/fetch" />
        </div>
      </Stack>
    </Specimen>
    <Specimen title="Sizes">
      <Stack>
        <For each={sizes}>{(size) => <Input size={size} aria-label={size} defaultValue={size} />}</For>
      </Stack>
    </Specimen>
    <Specimen title="Kinds">
      <Stack>
        <SearchInput hint="⌘K" />
        <Input type="number" aria-label="Port" defaultValue="4096" />
        <Input type="file" aria-label="File" />
        <NativeSelect aria-label="Section">
          <option>No section</option>
          <option>Product</option>
          <option disabled>Office</option>
        </NativeSelect>
      </Stack>
    </Specimen>
    <Specimen title="Off">
      <Stack>
        <Input aria-label="Name" defaultValue="Otto" disabled />
        <Textarea aria-label="Instructions" defaultValue="Nothing to change" disabled />
        <NativeSelect aria-label="Section" disabled>
          <option>No section</option>
        </NativeSelect>
      </Stack>
    </Specimen>
    <Specimen title="Checkboxes">
      <Row>
        <Checkbox aria-label="Off" />
        <Checkbox aria-label="On" checked />
        <Checkbox aria-label="Off and disabled" disabled />
        <Checkbox aria-label="On and disabled" checked disabled />
      </Row>
    </Specimen>
    <Specimen title="Long words">
      <Stack>
        <Field label={long.german} description={long.russian}>
          <Input placeholder={long.german} />
        </Field>
      </Stack>
    </Specimen>
  </>
);
