import { ImageGenerations } from '../../backend/agent/images/image-generations.ts';
import type { ImageGeneration } from '../../backend/neighbours/image-generation.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly images: ImageGeneration;
  }
}

export const builders = {
  images: ({ services }) =>
    new ImageGenerations({ conversations: services.conversations.runtime, generated: services.generatedAttachments }),
} satisfies Builders;
