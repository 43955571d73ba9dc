import { Alert, AlertActions, AlertContent, AlertDescription, AlertIcon, AlertTitle, type AlertTone } from '@tevu/ui/alert.tsx';
import { Badge, type BadgeVariant } from '@tevu/ui/badge.tsx';
import { Bubble, BubbleContent, BubbleReactions, type BubbleVariant } from '@tevu/ui/bubble.tsx';
import { Button } from '@tevu/ui/button.tsx';
import { InfoIcon, LoaderCircleIcon } from '@tevu/ui/icon.tsx';
import { Progress } from '@tevu/ui/progress.tsx';
import { RadialProgress } from '@tevu/ui/radial-progress.tsx';
import { Separator } from '@tevu/ui/separator.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { Card, Kbd, Skeleton } from '@tevu/ui/surface.tsx';
import { UserAvatar } from '@tevu/ui/user-avatar.tsx';
import { For } from 'solid-js';
import { long, Row, Specimen, Stack } from './frame/specimen.tsx';

const tones: readonly AlertTone[] = ['neutral', 'accent', 'success', 'warning', 'danger'];
const badges: readonly BadgeVariant[] = [
  'default',
  'secondary',
  'destructive',
  'outline',
  'ghost',
  'link',
  'new',
  'primary-light',
  'destructive-light',
  'success-light',
  'warning-light',
  'info-light',
  'primary-outline',
  'destructive-outline',
  'success-outline',
  'warning-outline',
  'info-outline',
];
const bubbles: readonly BubbleVariant[] = ['default', 'secondary', 'own', 'muted', 'tinted', 'outline', 'ghost', 'destructive'];

export default () => (
  <>
    <Specimen title="Alerts">
      <Stack>
        <For each={tones}>
          {(tone) => (
            <Alert tone={tone} report={false}>
              <AlertIcon>
                <InfoIcon />
              </AlertIcon>
              <AlertContent>
                <AlertTitle>The branch is published</AlertTitle>
                <AlertDescription>Tests run on it now. This takes about four minutes.</AlertDescription>
              </AlertContent>
              <AlertActions>
                <Button size="sm" variant="secondary">
                  Show
                </Button>
              </AlertActions>
            </Alert>
          )}
        </For>
        <Alert tone="warning" report={false}>
          <AlertContent>
            <AlertTitle>{long.german}</AlertTitle>
            <AlertDescription>{long.russian}</AlertDescription>
          </AlertContent>
          <AlertActions>
            <Button size="sm" variant="secondary">
              Einstellungen öffnen
            </Button>
            <Button size="sm" variant="ghost">
              Später erinnern
            </Button>
          </AlertActions>
        </Alert>
      </Stack>
    </Specimen>
    <Specimen title="Badges">
      <Row>
        <Badge variant="warning-light">
          <LoaderCircleIcon data-icon="inline-start" />
          Waiting for you
        </Badge>
        <For each={badges}>{(variant) => <Badge variant={variant}>{variant}</Badge>}</For>
      </Row>
      <div style={{ width: '160px' }}>
        <Badge>
          <span>{long.german}</span>
        </Badge>
      </div>
    </Specimen>
    <Specimen title="Bubbles">
      <Stack>
        <For each={bubbles}>
          {(variant) => (
            <Bubble variant={variant} align={variant === 'own' ? 'end' : 'start'}>
              <BubbleContent>Done on a branch. It now reads 500 invoices at a time.</BubbleContent>
            </Bubble>
          )}
        </For>
        <Bubble style={{ 'margin-bottom': '20px' }}>
          <BubbleContent as="button">Press me, with reactions</BubbleContent>
          <BubbleReactions overflowCount={3}>👍 🎉</BubbleReactions>
        </Bubble>
      </Stack>
    </Specimen>
    <Specimen title="Progress">
      <Row>
        <Spinner size="sm" />
        <Spinner label="Loading" />
        <Spinner size="lg" />
        <RadialProgress value={0} />
        <RadialProgress value={35} aria-label="Plan" />
        <RadialProgress value={80} tone="warning" />
        <RadialProgress value={100} tone="danger" />
      </Row>
      <Stack>
        <Progress value={40} aria-label="Download" />
        <Progress indeterminate aria-label="Upload" />
      </Stack>
    </Specimen>
    <Specimen title="People">
      <Row>
        <UserAvatar user={{ name: 'Tomás Brandt', email: '' }} />
        <UserAvatar user={{ name: '', email: 'mara@example.com' }} />
        <UserAvatar user={{ name: 'Анна Мария Петрова', email: '' }} style={{ '--tevu-avatar-size': '56px' }} />
        <UserAvatar user={{ name: 'Lost Photo', email: '', avatarUrl: 'data:image/png;base64,' }} />
      </Row>
    </Specimen>
    <Specimen title="Surfaces">
      <Stack>
        <Card style={{ padding: '12px' }}>A card</Card>
        <Skeleton style={{ width: '60%' }} />
        <Separator />
        <Row>
          <Kbd>⌘</Kbd>
          <Kbd>K</Kbd>
          <Kbd>Enter</Kbd>
          <Separator orientation="vertical" />
          <span>or press the button</span>
        </Row>
      </Stack>
    </Specimen>
  </>
);
