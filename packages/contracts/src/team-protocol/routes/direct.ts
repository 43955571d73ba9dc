import {
  decodeDirectConversation,
  decodeDirectConversationPage,
  decodeDirectConversationReadState,
  decodeDirectMessage,
  decodeDirectThreads,
  parseMarkDirectRead,
  parseReadDirectConversation,
  parseReadDirectConversationPage,
  parseSendDirectMessage,
} from '../../direct-messages.ts';
import { noFields, pageFields } from './bodies.ts';
import { family, get, members, post } from './route.ts';

/** Messages between two members. */
export const directRoutes = family(
  { base: '/v1/direct', space: false, offeredWith: 'direct-messages' },
  {
    threads: get(members, { request: noFields, answer: decodeDirectThreads, released: { answer: 'directThreads' } }),
    messages: post(
      members,
      {
        request: parseSendDirectMessage,
        answer: decodeDirectMessage,
        released: { request: 'directMessage', answer: 'directMessage' },
      },
      { status: 201 },
    ),
    conversation: get(
      members,
      { request: parseReadDirectConversation, answer: decodeDirectConversation, released: { answer: 'directConversation' } },
      { path: '/conversations/{memberId}' },
    ),
    page: get(
      members,
      {
        request: parseReadDirectConversationPage,
        answer: decodeDirectConversationPage,
        query: pageFields,
        released: { answer: 'directConversationPage' },
      },
      { path: '/conversations/{memberId}/page' },
    ),
    read: post(
      members,
      {
        request: parseMarkDirectRead,
        answer: decodeDirectConversationReadState,
        released: { request: 'directRead', answer: 'directReadState' },
      },
      { path: '/conversations/{memberId}/read' },
    ),
  },
);
