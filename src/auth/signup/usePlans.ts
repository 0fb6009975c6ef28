import { useQuery } from '@tanstack/react-query'
import { readPlans } from './signup'

export const usePlans = () =>
  useQuery({
    queryKey: ['subscription_plans', 'sign-up'],
    queryFn: readPlans,
    staleTime: Number.POSITIVE_INFINITY,
  })
