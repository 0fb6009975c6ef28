import { useLocation, useNavigate } from 'react-router'

/** In the address, in place of an id. */
export const NEW = 'new'

/** The record that the address names by `&id=`, and how to open another one. */
export function useOpenRecord() {
  const { pathname, search, state } = useLocation()
  const navigate = useNavigate()

  function go(id: string | null, options: { replace?: boolean; isAboveList?: boolean }) {
    const params = new URLSearchParams(search)
    if (id) params.set('id', id)
    else params.delete('id')
    const { replace, isAboveList } = options
    void navigate(`${pathname}?${params}`, {
      replace,
      preventScrollReset: true,
      state: { ...state, isAboveList },
    })
  }

  return {
    id: new URLSearchParams(search).get('id'),
    open: (id: string) => go(id, { isAboveList: true }),
    openNew: () => go(NEW, { isAboveList: true }),
    /** The record that was new has got its id. */
    settle: (id: string) => go(id, { replace: true, isAboveList: state?.isAboveList }),
    /** Closing and Back are the same step, so that the list stands in the history once. */
    close: () => (state?.isAboveList ? void navigate(-1) : go(null, { replace: true })),
  }
}
