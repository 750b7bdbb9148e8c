import { unlessGone } from '../../../core/service/quiet.ts'
import { useManagementApi } from '../api/management-api.ts'

/** An action for an account, with the keys of its texts below `pages.mgmt`. */
export interface AccountAction {
  readonly kind: string
  readonly button: string
  readonly message: string
  readonly done: string
  readonly isFinal?: boolean
  readonly run: (userId: string) => Promise<unknown>
}

export interface ActionGroup {
  readonly title: string
  readonly hint: string
  readonly failed: string
  readonly actions: readonly AccountAction[]
}

export function useAccountActions() {
  const { setUserVerified, setUserDeveloper, addGameJamWinner, deleteUserAndAccount } = useManagementApi()

  const verification: ActionGroup = {
    title: 'verifyUser.title',
    hint: 'verifyUser.description',
    failed: 'verifyUser.errorToast',
    actions: [
      {
        kind: 'verify',
        button: 'verifyUser.verifyButton',
        message: 'verifyUser.verifyConfirmMessage',
        done: 'verifyUser.verifySuccessToast',
        run: (userId) => setUserVerified(userId, true),
      },
      {
        kind: 'unverify',
        button: 'verifyUser.unverifyButton',
        message: 'verifyUser.unverifyConfirmMessage',
        done: 'verifyUser.unverifySuccessToast',
        run: (userId) => setUserVerified(userId, false),
      },
    ],
  }
  const developer: ActionGroup = {
    title: 'developerUser.title',
    hint: 'developerUser.description',
    failed: 'developerUser.errorToast',
    actions: [
      {
        kind: 'grantDeveloper',
        button: 'developerUser.grantButton',
        message: 'developerUser.grantConfirmMessage',
        done: 'developerUser.grantSuccessToast',
        run: (userId) => setUserDeveloper(userId, true),
      },
      {
        kind: 'revokeDeveloper',
        button: 'developerUser.revokeButton',
        message: 'developerUser.revokeConfirmMessage',
        done: 'developerUser.revokeSuccessToast',
        run: (userId) => setUserDeveloper(userId, false),
      },
    ],
  }
  const gameJam: ActionGroup = {
    title: 'gameJamWinner.title',
    hint: 'userEditor.gameJamWinnerHint',
    failed: 'gameJamWinner.errorToast',
    actions: [
      {
        kind: 'gameJamWinner',
        button: 'gameJamWinner.grantButton',
        message: 'gameJamWinner.confirmMessage',
        done: 'gameJamWinner.successToast',
        run: addGameJamWinner,
      },
    ],
  }
  const deletion: ActionGroup = {
    title: 'deleteUser.title',
    hint: 'userEditor.deleteUserHint',
    failed: 'deleteUser.errorToast',
    actions: [
      {
        kind: 'delete',
        button: 'deleteUser.deleteButton',
        message: 'deleteUser.confirmMessage',
        done: 'deleteUser.successToast',
        isFinal: true,
        run: (userId) => unlessGone(deleteUserAndAccount(userId)),
      },
    ],
  }
  return { verification, developer, gameJam, deletion }
}
