import { mentions } from '#core/failure-text';
import { ValidationPatterns } from '#core/validation-patterns';
import type { TextKey } from '#core/translate.service';

/** What is wrong with a user code for a PowerManage panel. It keeps two of them for itself. */
export function faultOfCode(code: string): TextKey | undefined {
  if (!ValidationPatterns.userCode4.test(code)) return 'USER_CODE_4_DIGIT';
  return ['0000', '9999'].includes(code) ? 'USERCODE_CANNOT_BE_0000_9999' : undefined;
}

/** The panel isn't connected, or doesn't take a code. */
export const hasNotReached = (error: unknown): boolean => mentions(error, 'Failed to upload user slot configuration');
