/*
 * Labels a plugin's links and skills in English; askPrompt puts the plugin's name before the
 * prompt.
 */
import { defineMessages } from '../../define-messages.ts';

export default defineMessages('plugin', {
  'plugin.askPrompt': 'Ask {name}: {prompt}',
  'plugin.copyLink': 'Copy link',
  'plugin.link.privacyPolicy': 'Privacy policy',
  'plugin.link.terms': 'Terms',
  'plugin.link.website': 'Website',
  'plugin.section.skills': 'Skills',
});
