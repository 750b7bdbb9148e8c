/** Where Microsoft gives out what the sound models lean on, and a fresh Windows lacks. Nobody else may. */
export const MODEL_RUNTIME_ADDRESS = 'https://aka.ms/vs/17/release/vc_redist.x64.exe'
