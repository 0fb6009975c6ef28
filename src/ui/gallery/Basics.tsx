import { Pencil, Plus, Trash2 } from 'lucide-react'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Badge } from '@/ui/figures/Badge'
import { Example, Section } from '@/ui/gallery/Section'
import { Tooltip } from '@/ui/layers/Tooltip'
import {
  Card,
  CardAction,
  CardContent,
  CardDescription,
  CardFooter,
  CardHeader,
  CardTitle,
} from '@/ui/page/Card'
import { Skeleton } from '@/ui/page/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'

const BUTTONS = ['default', 'destructive', 'outline', 'secondary', 'ghost', 'link'] as const
const BADGES = ['default', 'secondary', 'outline', 'info', 'success', 'warning', 'destructive'] as const

export function Basics() {
  return (
    <Section title="Buttons, cards and tabs">
      <Example title="Button" wide>
        <div className="flex flex-wrap gap-2">
          {BUTTONS.map((variant) => (
            <Button key={variant} variant={variant}>
              {variant}
            </Button>
          ))}
          <Button disabled>disabled</Button>
        </div>
        <div className="flex flex-wrap items-center gap-2">
          <Button size="sm">
            <Plus /> Small
          </Button>
          <Button>
            <Plus /> Default
          </Button>
          <Button size="lg">Large</Button>
          <Tooltip content="Edit the product">
            <Button size="icon" variant="outline" aria-label="Edit">
              <Pencil />
            </Button>
          </Tooltip>
          <Button size="icon" variant="ghost" aria-label="Delete">
            <Trash2 />
          </Button>
        </div>
      </Example>
      <Example title="Badge" wide>
        <div className="flex flex-wrap gap-2">
          {BADGES.map((variant) => (
            <Badge key={variant} variant={variant}>
              {variant}
            </Badge>
          ))}
        </div>
      </Example>
      <Example title="Card">
        <Card>
          <CardHeader>
            <CardTitle>Long Street</CardTitle>
            <CardDescription>Trading since 07:30, two tills open</CardDescription>
            <CardAction>
              <Badge variant="success">Online</Badge>
            </CardAction>
          </CardHeader>
          <CardContent>
            <p className="font-semibold text-2xl tabular-nums">R 18 420.50</p>
            <p className="text-muted-foreground text-xs">214 sales today</p>
          </CardContent>
          <CardFooter>
            <Button size="sm" variant="outline">
              View sales
            </Button>
          </CardFooter>
        </Card>
      </Example>
      <Example title="Tabs">
        <Tabs defaultValue="details">
          <TabsList>
            <TabsTrigger value="details">Details</TabsTrigger>
            <TabsTrigger value="prices">Prices</TabsTrigger>
            <TabsTrigger value="stock">Stock</TabsTrigger>
            <TabsTrigger value="history" disabled>
              History
            </TabsTrigger>
          </TabsList>
          <TabsContent value="details">
            <Input aria-label="Name" defaultValue="Flat white" />
          </TabsContent>
          <TabsContent value="prices">Prices with VAT</TabsContent>
          <TabsContent value="stock">
            <div className="grid gap-2">
              <Skeleton className="h-4 w-2/3" />
              <Skeleton className="h-4 w-1/2" />
            </div>
          </TabsContent>
        </Tabs>
      </Example>
    </Section>
  )
}
