import { LOCAL_SERVER_ID, type ServerSummary } from '@tevu/contracts/servers';
import type { TextValue } from '@tevu/ui/text.tsx';

/** This computer goes by what it is. */
export const serverDisplayName = ({ id, name }: Pick<ServerSummary, 'id' | 'name'>, { t }: Pick<TextValue, 't'>): string =>
  id === LOCAL_SERVER_ID ? t('server.thisComputer') : name;
