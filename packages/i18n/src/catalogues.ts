import type { Locale } from '@tevu/contracts/app-language';
import type { Catalogue } from './define-messages.ts';
import { de } from './messages/de/index.ts';
import { en } from './messages/en/index.ts';
import { es } from './messages/es/index.ts';
import { fr } from './messages/fr/index.ts';
import { it } from './messages/it/index.ts';
import { ja } from './messages/ja/index.ts';
import { ko } from './messages/ko/index.ts';
import { nl } from './messages/nl/index.ts';
import { pl } from './messages/pl/index.ts';
import { pt } from './messages/pt/index.ts';
import { ru } from './messages/ru/index.ts';
import { tr } from './messages/tr/index.ts';
import { zh } from './messages/zh/index.ts';

export const catalogues: Readonly<Record<Locale, Catalogue>> = { de, en, es, fr, it, ja, ko, nl, pl, pt, ru, tr, zh };
