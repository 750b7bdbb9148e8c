import { findProgram } from '../../processes/find-program.ts'

/** What can make the speech tool from its source. On Windows the tool has to come with the program. */
export const findCompiler: () => string | undefined =
  process.platform === 'win32' ? () => undefined : () => findProgram('c++') ?? findProgram('g++')
