/*
 * Provides the English errors for entering keys, cards, contacts, passwords and web addresses, and
 * for a CSV file that cannot be read.
 */
import { defineMessages } from '../../../define-messages.ts';

export default defineMessages('error.vault', {
  'error.vault.apiKeyNameInvalid': 'Use letters, digits and underscores, such as OPENAI_API_KEY.',
  'error.vault.apiKeyNameTaken': 'There is already a key with this name.',
  'error.vault.apiKeyRequired': 'Enter the key.',
  'error.vault.cardNumberInvalid': 'This card number is not valid.',
  'error.vault.contactEmpty': 'Fill in at least one field.',
  'error.vault.contactMissing': 'This contact no longer exists.',
  'error.vault.csvInvalid': 'This file cannot be read. A quotation mark is missing.',
  'error.vault.itemMissing': 'This entry no longer exists.',
  'error.vault.passwordRequired': 'Enter the password.',
  'error.vault.securityCodeInvalid': 'The security code has 3 or 4 digits.',
  'error.vault.websiteInvalid': 'Enter a web address that begins with https://.',
});
