import type { TextKey } from '#core/texts/translate.service';
import { ValidationPatterns } from './validation-patterns.ts';

/** What is wrong with a user code for a PowerManage panel. 0000 and 9999 have a meaning of their own there. */
export function faultOfCode(code: string): TextKey | undefined {
  if (!ValidationPatterns.userCode4.test(code)) return 'USER_CODE_4_DIGIT';
  return ['0000', '9999'].includes(code) ? 'USERCODE_CANNOT_BE_0000_9999' : undefined;
}
