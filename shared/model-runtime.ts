/**
 * Microsoft's download of the Visual C++ runtime, which the sound models need and a new Windows lacks. Its licence
 * forbids us to ship it.
 */
export const MODEL_RUNTIME_ADDRESS = 'https://aka.ms/vs/17/release/vc_redist.x64.exe'
